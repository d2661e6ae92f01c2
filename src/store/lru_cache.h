#pragma once

#include <cstddef>
#include <list>
#include <unordered_map>
#include <utility>

namespace lumora {

// Keeps what was used last, up to a number of entries and a total weight. Not safe for
// several threads.
template <typename Key, typename Value>
class LruCache {
  public:
    LruCache(std::size_t max_entries, std::size_t max_weight)
        : max_entries_(max_entries), max_weight_(max_weight) {}

    // Null when absent. Valid until the next change.
    [[nodiscard]] const Value* find(const Key& key) {
        const auto found = places_.find(key);
        if (found == places_.end()) return nullptr;
        entries_.splice(entries_.begin(), entries_, found->second);
        return &found->second->value;
    }

    void put(const Key& key, Value value, std::size_t weight) {
        remove(key);
        entries_.push_front({key, std::move(value), weight});
        places_[key] = entries_.begin();
        weight_ += weight;
        while (entries_.size() > max_entries_ || weight_ > max_weight_) remove(Key(entries_.back().key));
    }

    void remove(const Key& key) {
        const auto found = places_.find(key);
        if (found == places_.end()) return;
        weight_ -= found->second->weight;
        entries_.erase(found->second);
        places_.erase(found);
    }

  private:
    struct Entry {
        Key key;
        Value value;
        std::size_t weight;
    };

    std::size_t max_entries_;
    std::size_t max_weight_;
    std::size_t weight_ = 0;
    std::list<Entry> entries_;  // the one used last comes first
    std::unordered_map<Key, typename std::list<Entry>::iterator> places_;
};

}  // namespace lumora
