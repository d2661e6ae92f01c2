#pragma once

#include <algorithm>
#include <vector>

#include "ocr/rows/ink.h"

namespace lumora::ocr {

// Finds the pieces near a place without a look at all others: a page can have a hundred thousand.
// The pieces must outlive the index and stay as they are.
class BlobIndex {
  public:
    explicit BlobIndex(const std::vector<Blob>& blobs) : blobs_(blobs) {
        int right = 0, bottom = 0;
        for (const Blob& b : blobs) right = std::max(right, b.right), bottom = std::max(bottom, b.bottom);
        columns_ = right / cell + 1, rows_ = bottom / cell + 1;
        cells_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_));
        for (std::size_t i = 0; i < blobs.size(); ++i)
            visit(blobs[i].left, blobs[i].top, blobs[i].right, blobs[i].bottom, [&](std::vector<int>& cell) {
                cell.push_back(static_cast<int>(i));
                return false;
            });
    }

    // Whether `fits` holds for a piece that touches the rectangle, its edges included. Pieces a
    // little outside may be asked as well.
    template <typename Fits>
    [[nodiscard]] bool any_near(double left, double top, double right, double bottom, Fits fits) const {
        return visit(left, top, right, bottom, [&](const std::vector<int>& cell) {
            return std::ranges::any_of(cell, [&](int i) { return fits(blobs_[i]); });
        });
    }

    // Of the same pieces; one may come more than once.
    template <typename Act>
    void for_each_near(double left, double top, double right, double bottom, Act act) const {
        visit(left, top, right, bottom, [&](const std::vector<int>& cell) {
            for (const int i : cell) act(blobs_[i]);
            return false;
        });
    }

    // A piece and those that go on from it to the right, one after the other. `goes_on(last, piece)` accepts
    // a piece that begins behind the last one, at most `reach` away and about on its height.
    template <typename GoesOn>
    [[nodiscard]] std::vector<const Blob*> follow(const Blob& first, double reach, GoesOn goes_on) const {
        std::vector<const Blob*> chain;
        for (const Blob* next = &first; next;) {
            const Blob& last = *chain.emplace_back(next);
            next = nullptr;
            for_each_near(last.right, last.top, last.right + reach, last.bottom, [&](const Blob& b) {
                if ((!next || b.left < next->left) && goes_on(last, b)) next = &b;
            });
        }
        return chain;
    }

  private:
    static constexpr int cell = 32;  // pixels a side: a letter or two

    // Until `stop` says so.
    template <typename Stop>
    bool visit(double left, double top, double right, double bottom, Stop stop) const {
        const auto place = [](double at, int count) {
            return std::clamp(static_cast<int>(at) / cell, 0, count - 1);
        };
        if (left > right || top > bottom) return false;
        for (int y = place(top, rows_), last = place(bottom, rows_); y <= last; ++y)
            for (int x = place(left, columns_), end = place(right, columns_); x <= end; ++x)
                if (stop(cells_[static_cast<std::size_t>(y) * static_cast<std::size_t>(columns_) +
                                static_cast<std::size_t>(x)]))
                    return true;
        return false;
    }

    const std::vector<Blob>& blobs_;
    int columns_ = 0, rows_ = 0;
    mutable std::vector<std::vector<int>> cells_;
};

// Whether text stands in a piece: it is drawn around it.
[[nodiscard]] inline bool frames_text(const Blob& b, const BlobIndex& pieces, int letter) {
    return b.height() > letter && b.area * 5 < 2 * b.width() * b.height() &&
           pieces.any_near(b.left, b.top, b.right, b.bottom, [&](const Blob& inner) {
               return 2 * inner.height() > letter && inner.left > b.left && inner.right < b.right &&
                      inner.top > b.top && inner.bottom < b.bottom;
           });
}

}  // namespace lumora::ocr
