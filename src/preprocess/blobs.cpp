#include "preprocess/blobs.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <utility>

#include "base/joined_sets.h"
#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

// Ink without a gap in one row of pixels.
struct Run {
    int row, left, right, blob;
};

struct Pieces {
    std::vector<Blob> blobs;
    std::vector<Run> runs;
};

void find_runs(const std::uint8_t* pixels, int width, int row, std::vector<Run>& runs) {
    for (int x = 0; x < width;) {
        // Most of a page is paper: eight pixels at a step.
        std::uint64_t eight = 0;
        while (x + 8 <= width && (std::memcpy(&eight, pixels + x, 8), eight == 0)) x += 8;
        while (x < width && !pixels[x]) ++x;
        if (x == width) break;
        const int left = x;
        const void* const end = std::memchr(pixels + x, 0, width - x);
        x = end ? static_cast<int>(static_cast<const std::uint8_t*>(end) - pixels) : width;
        runs.push_back({row, left, x, -1});
    }
}

// `corners`: whether pixels that touch at a corner belong together.
Pieces find_pieces(const cv::Mat& ink, bool corners = true) {
    const int shared = corners ? 0 : 1;  // columns that runs of one piece have in common, at least
    std::vector<Blob> blobs;
    std::vector<Run> runs;
    JoinedSets sets;
    std::size_t above = 0, start = 0;  // first run of the row above that may still touch, and of this row
    for (int row = 0; row < ink.rows; ++row) {
        find_runs(ink.ptr(row), ink.cols, row, runs);
        for (std::size_t r = start; r < runs.size(); ++r) {
            Run& run = runs[r];
            while (above < start && runs[above].right < run.left + shared) ++above;
            for (std::size_t i = above; i < start && runs[i].left + shared <= run.right; ++i) {
                const int other = sets.root(runs[i].blob);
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
        above = start, start = runs.size();
    }
    std::vector<int> numbers(blobs.size());
    int kept = 0;
    for (int i = 0; i < std::ssize(blobs); ++i)
        if (sets.root(i) == i) blobs[numbers[i] = kept++] = blobs[i];
    blobs.resize(kept);
    for (Run& run : runs) run.blob = numbers[sets.root(run.blob)];
    return {std::move(blobs), std::move(runs)};
}

}  // namespace

Blob united(const Blob& a, const Blob& b) {
    return {std::min(a.left, b.left),     std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom), a.area + b.area,        a.top <= b.top ? a.seed : b.seed};
}

Blob joined(std::span<const Blob> pieces) {
    return std::accumulate(pieces.begin() + 1, pieces.end(), pieces.front(), united);
}

std::vector<Blob> find_blobs(const GrayImage& ink) {
    return find_blobs(mat_view(ink));
}

std::vector<Blob> find_blobs(const cv::Mat& mask) {
    return find_pieces(mask).blobs;
}

MaskParts find_parts(const cv::Mat& mask, int neighbours) {
    const auto [blobs, runs] = find_pieces(mask, neighbours == 8);
    MaskParts parts{{}, cv::Mat::zeros(mask.size(), CV_32S)};
    for (const Blob& blob : blobs)
        parts.all.push_back({box_of(blob), blob.area, static_cast<int>(parts.all.size()) + 1});
    for (const Run& run : runs)
        std::fill_n(parts.labels.ptr<int>(run.row) + run.left, run.right - run.left, run.blob + 1);
    return parts;
}

}  // namespace lumora::preprocess
