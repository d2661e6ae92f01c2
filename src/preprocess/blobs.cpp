#include "preprocess/blobs.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <utility>

#include "base/joined_sets.h"

namespace lumora::preprocess {
namespace {

void find_runs(const std::uint8_t* pixels, int width, int row, std::vector<InkRun>& runs) {
    for (int x = 0; x < width;) {
        // Most of a page is paper: eight pixels at a step.
        std::uint64_t eight = 0;
        while (x + 8 <= width && (std::memcpy(&eight, pixels + x, 8), eight == 0)) x += 8;
        while (x < width && !pixels[x]) ++x;
        if (x == width) break;
        const int left = x;
        while (x < width && pixels[x]) ++x;
        runs.push_back({row, left, x, -1});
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

InkPieces find_pieces(const InkView& ink, bool corners) {
    const int shared = corners ? 0 : 1;  // columns that runs of one piece have in common, at least
    std::vector<Blob> blobs;
    std::vector<InkRun> runs;
    JoinedSets sets;
    std::size_t above = 0, start = 0;  // first run of the row above that may still touch, and of this row
    for (int row = 0; row < ink.height; ++row) {
        find_runs(ink.first + row * ink.stride, ink.width, row, runs);
        for (std::size_t r = start; r < runs.size(); ++r) {
            InkRun& run = runs[r];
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
    for (InkRun& run : runs) run.blob = numbers[sets.root(run.blob)];
    return {std::move(blobs), std::move(runs)};
}

std::vector<Blob> find_blobs(const GrayImage& ink, const PixelRect& area) {
    if (area.height == 0) return {};
    return find_pieces({ink.row(area.y).data() + area.x, ink.stride(), area.width, area.height}).blobs;
}

std::vector<Blob> find_blobs(const GrayImage& ink) {
    return find_blobs(ink, {0, 0, static_cast<int>(ink.width()), static_cast<int>(ink.height())});
}

}  // namespace lumora::preprocess
