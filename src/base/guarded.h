#pragma once

#include <mutex>
#include <utility>

namespace lumora {

// A value that can only be reached while its lock is held.
template <typename T>
class Guarded {
  public:
    // Holds the lock as long as it lives.
    class Access {
      public:
        T& operator*() const { return *value_; }
        T* operator->() const { return value_; }

      private:
        friend Guarded;
        Access(std::mutex& mutex, T& value) : lock_(mutex), value_(&value) {}
        std::unique_lock<std::mutex> lock_;
        T* value_;
    };

    template <typename... Args>
    explicit Guarded(Args&&... args) : value_(std::forward<Args>(args)...) {}

    [[nodiscard]] Access lock() { return Access(mutex_, value_); }

  private:
    std::mutex mutex_;
    T value_;
};

}  // namespace lumora
