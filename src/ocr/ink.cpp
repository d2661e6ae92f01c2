#include "ocr/ink.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace lumora::ocr {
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

bool is_raised_minus(const Blob& bar, const Blob& digit, int baseline, int height) {
    const int gap = digit.left - bar.right;
    const bool small = digit.height() * 10 < 9 * height && digit.bottom < baseline - height / 5;
    return small && 10 * bar.width() > 13 * bar.height() && gap >= 0 && gap < height / 4 &&
           5 * std::abs(bar.top + bar.bottom - digit.top - digit.bottom) < 2 * digit.height();
}

std::vector<Blob> find_blobs(const GrayImage& ink) {
    std::vector<Blob> blobs;
    std::vector<int> parent;
    const auto root = [&](int i) {
        while (parent[i] != i) i = parent[i] = parent[parent[i]];
        return i;
    };
    std::vector<Run> above, runs;
    for (std::uint32_t y = 0; y < ink.height(); ++y) {
        find_runs(ink.row(y), runs);
        std::size_t first = 0;  // run above that may still touch
        for (Run& run : runs) {
            while (first < above.size() && above[first].right < run.left) ++first;
            for (std::size_t i = first; i < above.size() && above[i].left <= run.right; ++i) {
                const int other = root(above[i].blob);
                if (run.blob < 0) {
                    run.blob = other;
                } else if (const int own = root(run.blob); own != other) {
                    Blob &a = blobs[own], &b = blobs[other];
                    if (b.top < a.top) a.seed = b.seed;
                    a.left = std::min(a.left, b.left), a.right = std::max(a.right, b.right);
                    a.top = std::min(a.top, b.top), a.bottom = std::max(a.bottom, b.bottom);
                    a.area += b.area;
                    parent[other] = own;
                }
            }
            const int row = static_cast<int>(y);
            if (run.blob < 0) {
                run.blob = static_cast<int>(blobs.size());
                parent.push_back(run.blob);
                blobs.push_back({run.left, row, run.right, row + 1, run.right - run.left, run.left});
            } else {
                Blob& blob = blobs[run.blob = root(run.blob)];
                blob.left = std::min(blob.left, run.left), blob.right = std::max(blob.right, run.right);
                blob.bottom = row + 1;
                blob.area += run.right - run.left;
            }
        }
        std::swap(above, runs);
    }
    std::size_t kept = 0;
    for (std::size_t i = 0; i < blobs.size(); ++i)
        if (parent[i] == static_cast<int>(i)) blobs[kept++] = blobs[i];
    blobs.resize(kept);
    return blobs;
}

void erase(GrayImage& grey, GrayImage& ink, const Blob& blob, int paper) {
    const int width = static_cast<int>(ink.width()), height = static_cast<int>(ink.height());
    struct Pixel {
        int x, y;
    };
    const auto is_ink = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < width && y < height && ink.row(y)[x] != 0;
    };
    const auto for_square = [](Pixel p, int reach, const auto& act) {
        for (int y = p.y - reach; y <= p.y + reach; ++y)
            for (int x = p.x - reach; x <= p.x + reach; ++x) act(x, y);
    };
    std::vector<Pixel> pixels;
    const auto take = [&](int x, int y) {
        if (!is_ink(x, y)) return;
        ink.row(y)[x] = 0;
        pixels.push_back({x, y});
    };
    take(blob.seed, blob.top);
    for (std::size_t i = 0; i < pixels.size(); ++i) for_square(Pixel(pixels[i]), 1, take);
    for (const Pixel& pixel : pixels)
        for_square(pixel, 2, [&](int x, int y) {
            if (x < 0 || y < 0 || x >= width || y >= height) return;
            bool free = true;
            for_square({x, y}, 1, [&](int nx, int ny) { free = free && !is_ink(nx, ny); });
            if (free) grey.row(y)[x] = static_cast<std::uint8_t>(paper);
        });
}

}  // namespace lumora::ocr
