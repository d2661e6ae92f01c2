#include "preprocess/blobs.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <span>

#include "base/joined_sets.h"

namespace lumora::preprocess {
namespace {

// Ink without a gap in one row of pixels.
struct Run {
    int left, right, blob;
};

void find_runs(std::span<const std::uint8_t> row, std::vector<Run>& runs) {
    runs.clear();
    const int width = static_cast<int>(row.size());
    const std::uint8_t* pixels = row.data();
    for (int x = 0; x < width;) {
        // Most of a page is paper: eight pixels at a step.
        std::uint64_t eight = 0;
        while (x + 8 <= width && (std::memcpy(&eight, pixels + x, 8), eight == 0)) x += 8;
        while (x < width && !pixels[x]) ++x;
        if (x == width) break;
        const int left = x;
        while (x < width && pixels[x]) ++x;
        runs.push_back({left, x, -1});
    }
}

}  // namespace

Blob united(const Blob& a, const Blob& b) {
    return {std::min(a.left, b.left),     std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom), a.area + b.area,        a.top <= b.top ? a.seed : b.seed};
}

Blob joined(std::span<const Blob> pieces) {
    return std::accumulate(pieces.begin() + 1, pieces.end(), pieces.front(), united);
}

std::vector<Blob> find_blobs(const GrayImage& ink, const PixelRect& area) {
    std::vector<Blob> blobs;
    JoinedSets sets;
    std::vector<Run> above, runs;
    for (int row = 0; row < area.height; ++row) {
        find_runs(ink.row(area.y + row).subspan(area.x, area.width), runs);
        std::size_t first = 0;  // run above that may still touch
        for (Run& run : runs) {
            while (first < above.size() && above[first].right < run.left) ++first;
            for (std::size_t i = first; i < above.size() && above[i].left <= run.right; ++i) {
                const int other = sets.root(above[i].blob);
                if (run.blob < 0) {
                    run.blob = other;
                } else if (const int own = sets.root(run.blob); own != other) {
                    blobs[own] = united(blobs[own], blobs[other]);
                    sets.join(other, own);
                }
            }
            if (run.blob < 0) {
                run.blob = sets.add();
                blobs.push_back({run.left, row, run.right, row + 1, run.right - run.left, run.left});
            } else {
                Blob& blob = blobs[run.blob = sets.root(run.blob)];
                blob.left = std::min(blob.left, run.left), blob.right = std::max(blob.right, run.right);
                blob.bottom = row + 1;
                blob.area += run.right - run.left;
            }
        }
        std::swap(above, runs);
    }
    std::size_t kept = 0;
    for (std::size_t i = 0; i < blobs.size(); ++i)
        if (sets.root(static_cast<int>(i)) == static_cast<int>(i)) blobs[kept++] = blobs[i];
    blobs.resize(kept);
    return blobs;
}

std::vector<Blob> find_blobs(const GrayImage& ink) {
    return find_blobs(ink, {0, 0, static_cast<int>(ink.width()), static_cast<int>(ink.height())});
}

}  // namespace lumora::preprocess
