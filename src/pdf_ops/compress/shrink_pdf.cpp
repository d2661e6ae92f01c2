#include "pdf_ops/compress/shrink_pdf.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <qpdf/Pl_String.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFExc.hh>
#include <qpdf/QPDFWriter.hh>
#include <thread>
#include <vector>

#include "base/numbers.h"
#include "pdf_ops/compress/image_survey.h"
#include "pdf_ops/compress/limited_stream.h"
#include "pdf_ops/compress/pdf_picture.h"

namespace lumora::pdf_ops {
namespace {

// How pictures are packed.
struct Packing {
    float dpi = 0;
    int quality = 0;
};

// From the best to what can just be read. Resolution goes last: it is what keeps letters sharp.
constexpr int best_quality = 70;
constexpr int lowest_quality = 30;
constexpr float lowest_dpi = 120;
constexpr float usual_scan_dpi = 300;

struct Picture {
    QPDFObjectHandle stream;
    PdfPicture source;
    DrawnSize drawn;
    std::size_t size = 0;  // of what the document holds now
};

struct Repacked {
    std::string jpeg;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

// 1 when the picture has no more pixels than are wanted.
float scale_to(const Picture& picture, float dpi) {
    const float x = dpi * picture.drawn.width / (static_cast<float>(picture.source.shape.width) * 72);
    const float y = dpi * picture.drawn.height / (static_cast<float>(picture.source.shape.height) * 72);
    return std::min(std::fmax(x, y), 1.0f);
}

std::optional<Repacked> repack(const Picture& picture, const Packing& packing) {
    const float scale = scale_to(picture, packing.dpi);
    const auto side = [scale](std::uint32_t now) {
        return std::clamp(to_integer<std::uint32_t>(std::ceil(static_cast<float>(now) * scale)), 1u, now);
    };
    const PictureShape& before = picture.source.shape;
    const PictureShape after{side(before.width), side(before.height), before.channels};
    Repacked packed{{}, after.width, after.height};
    const bool read = with_rows(picture.source, [&](std::unique_ptr<PictureRows> rows) {
        if (after != before) rows = shrink_rows(std::move(rows), after.width, after.height);
        JpegWriter writer(after, packing.quality);
        std::vector<std::uint8_t> row(after.stride());
        for (std::uint32_t y = 0; y < after.height; ++y) {
            if (!rows->read(row.data())) return false;
            writer.write(row.data());
        }
        packed.jpeg = writer.finish();
        return rows->intact() && !packed.jpeg.empty();
    });
    return read ? std::optional(std::move(packed)) : std::nullopt;
}

// Where the size of a picture is measured; it is nearly even between them.
constexpr std::array<int, 4> measured = {best_quality, 55, 42, lowest_quality};
using MeasuredSizes = std::array<double, measured.size()>;

double size_at(const MeasuredSizes& sizes, int quality) {
    std::size_t i = 1;
    while (i + 1 < measured.size() && measured[i] > quality) ++i;
    const double share = static_cast<double>(quality - measured[i]) / (measured[i - 1] - measured[i]);
    return sizes[i] + share * (sizes[i - 1] - sizes[i]);
}

// Packs every eighth band of the picture: tells the size of the whole for half the price.
MeasuredSizes measure_sizes(const Picture& picture) {
    constexpr std::uint32_t band = 16, share = 8;
    const std::uint32_t first = picture.source.shape.height >= band * share ? share / 2 : 0;
    MeasuredSizes sizes;
    sizes.fill(static_cast<double>(picture.size));
    PictureShape shape = picture.source.shape;
    const std::uint32_t bands = std::max(shape.height / (band * share), 1u);
    const double whole = static_cast<double>(shape.height) / (bands * band);
    (void)with_rows(picture.source, [&](std::unique_ptr<PictureRows> rows) {
        shape.height = bands * band;
        std::vector<std::unique_ptr<JpegWriter>> writers;
        for (const int quality : measured) writers.push_back(std::make_unique<JpegWriter>(shape, quality));
        std::vector<std::uint8_t> row(shape.stride());
        for (std::uint32_t y = 0; y < shape.height; ++y) {
            // From the middle of each eight: the first band of a page is its margin.
            if (y % band == 0 && !rows->skip(band * (y == 0 ? first : share - 1))) return false;
            if (!rows->read(row.data())) return false;
            for (const auto& writer : writers) writer->write(row.data());
        }
        for (std::size_t i = 0; i < sizes.size(); ++i)
            sizes[i] = std::min(sizes[i], whole * static_cast<double>(writers[i]->finish().size()));
        return true;
    });
    return sizes;
}

bool is_signature(QPDFObjectHandle object, int depth) {
    if (object.isStream()) object = object.getDict();
    if (depth > 50) return false;
    // What is an object of its own is looked at by itself.
    const auto inside = [depth](QPDFObjectHandle part) {
        return !part.isIndirect() && (part.isDictionary() || part.isArray()) && is_signature(part, depth + 1);
    };
    if (object.isArray()) return std::ranges::any_of(object.getArrayAsVector(), inside);
    if (!object.isDictionary()) return false;
    if (object.hasKey("/ByteRange") && object.hasKey("/Contents")) return true;
    return std::ranges::any_of(object.getKeys(),
                               [&](const std::string& key) { return inside(object.getKey(key)); });
}

// Streams in other filters than the usual one are unpacked when the document is saved, to be packed
// better. Not those that would fill the memory.
void keep_packed_if_huge(QPDFObjectHandle stream) {
    constexpr std::size_t most = 64 << 20;
    QPDFObjectHandle filter = stream.getDict().getKey("/Filter");
    if (filter.isNull() || filter.isNameAndEquals("/FlateDecode") || filter.isNameAndEquals("/DCTDecode"))
        return;
    if (!decode_stream(stream, most)) stream.setFilterOnWrite(false);
}

class Shrinker {
  public:
    Shrinker(std::string_view pdf, const ImageRecompression& settings, const std::atomic<bool>& cancel,
             const CompressionProgress& progress)
        : original_(pdf), settings_(settings), cancel_(cancel), progress_(progress) {}

    Result<std::string> run() {
        TRY(open());
        TRY(go_on(0.18f));
        TRY(find_pictures());
        TRY(go_on(0.28f));
        if (settings_.max_bytes > 0)
            TRY(pack_to_size());
        else
            TRY(pack_all({std::max(static_cast<float>(settings_.target_dpi), 160.0f),
                          std::clamp(int{settings_.jpeg_quality}, 70, 98)}));
        TRY(go_on(1));
        return best_ ? std::move(*best_) : std::string(original_);
    }

    Result<> open() {
        try {
            pdf_.setSuppressWarnings(true);
            pdf_.processMemoryFile("PDF", original_.data(), original_.size());
            if (pdf_.isEncrypted()) return fail("Hãy mở khóa PDF trước khi nén.");
            for (QPDFObjectHandle object : pdf_.getAllObjects()) {
                if (is_signature(object, 0)) return fail(signed_pdf_refusal);
                if (object.isStream()) keep_packed_if_huge(object);
            }
        } catch (const QPDFExc& error) {
            if (error.getErrorCode() == qpdf_e_password) return fail("Hãy mở khóa PDF trước khi nén.");
            return fail(error.what());
        }
        return {};
    }

  private:
    Result<> go_on(float done) {
        if (cancel_) return fail(compression_cancelled);
        if (progress_) progress_(done);
        return {};
    }

    // Plain streams packed, small objects packed together; what nothing refers to goes.
    void save_if_smaller() {
        std::string saved;
        saved.reserve(original_.size());
        Pl_String output("saved", nullptr, saved);
        QPDFWriter writer(pdf_);
        writer.setOutputPipeline(&output);
        writer.setObjectStreamMode(qpdf_o_generate);
        writer.write();
        if (saved.size() < (best_ ? best_->size() : original_.size())) best_ = std::move(saved);
    }

    Result<> find_pictures() {
        for (const auto& [id, drawn] : TRY(collect_image_display_sizes(pdf_, cancel_))) {
            QPDFObjectHandle stream = pdf_.getObjectByObjGen(id);
            auto source = take_picture(stream);
            if (!source) continue;
            const std::size_t size = source->data->getSize();
            pictures_.push_back({stream, std::move(*source), drawn, size});
        }
        return {};
    }

    // Runs `work` for the pictures from 0 up to `count` on all cores, this thread among them.
    template <typename Work>
    Result<> for_pictures(std::size_t count, const Work& work) {
        std::size_t largest = 1;
        for (const Picture& picture : pictures_)
            largest =
                std::max(largest, std::size_t{picture.source.shape.width} * picture.source.shape.height);
        // Each takes some 10 bytes a pixel while it is worked on.
        constexpr std::size_t most_pixels = 160'000'000;
        const std::size_t cores = std::max(std::thread::hardware_concurrency(), 1u);
        const std::size_t threads = std::min({cores, std::max<std::size_t>(most_pixels / largest, 1), count});

        std::atomic<std::size_t> next = 0;
        std::atomic<bool> failed = false;
        const auto run = [&](bool reports) {
            for (std::size_t i; !cancel_ && !failed && (i = next++) < count;) {
                try {
                    work(i);
                } catch (const std::exception&) {  // out of memory
                    failed = true;
                }
                if (reports && progress_)
                    progress_(0.3f + 0.65f * static_cast<float>(i) / static_cast<float>(count));
            }
        };
        {
            std::vector<std::jthread> helpers;
            for (std::size_t i = 1; i < threads; ++i) helpers.emplace_back(run, false);
            run(true);
        }
        if (cancel_) return fail(compression_cancelled);
        if (failed) return fail("Không đủ bộ nhớ để nén PDF.");
        return {};
    }

    Result<> pack_all(const Packing& packing) {
        std::vector<std::optional<Repacked>> packed(pictures_.size());
        TRY(for_pictures(pictures_.size(), [&](std::size_t i) {
            const Picture& picture = pictures_[i];
            // Packing a JPEG anew costs a little of the picture each time.
            const std::size_t original = picture.source.data->getSize();
            const std::size_t least_gain = 64 + (picture.source.jpeg ? original / 20 : 0);
            packed[i] = repack(picture, packing);
            if (packed[i] &&
                (packed[i]->jpeg.size() + least_gain >= original || packed[i]->jpeg.size() >= picture.size))
                packed[i].reset();
        }));
        for (std::size_t i = 0; i < packed.size(); ++i) {
            if (!packed[i]) continue;
            replace_picture(pictures_[i].stream, packed[i]->jpeg, packed[i]->width, packed[i]->height);
            pictures_[i].size = packed[i]->jpeg.size();
        }
        packed.clear();
        save_if_smaller();
        return {};
    }

    Result<> pack_to_size() {
        const std::vector<Packing> steps = list_steps();
        const std::vector<double> expected = TRY(estimate_sizes_of_all(steps));
        const double rest = static_cast<double>(original_.size()) - size_of_pictures();
        constexpr double margin = 0.98;
        double error = 1;  // how far the last estimate was off
        for (std::size_t step = 0; step < steps.size(); ++step) {
            const bool fits =
                rest + error * expected[step] <= margin * static_cast<double>(settings_.max_bytes);
            if (!fits && step + 1 < steps.size()) continue;
            TRY(pack_all(steps[step]));
            if (best_ && best_->size() <= settings_.max_bytes) break;
            error = size_of_pictures() / std::max(expected[step], 1.0);
        }
        return {};
    }

    [[nodiscard]] double size_of_pictures() const {
        double size = 0;
        for (const Picture& picture : pictures_) size += static_cast<double>(picture.size);
        return size;
    }

    [[nodiscard]] std::vector<Packing> list_steps() const {
        const float dpi = std::max(static_cast<float>(settings_.target_dpi), usual_scan_dpi);
        std::vector<Packing> steps;
        for (int quality = best_quality; quality >= lowest_quality; quality -= 2)
            steps.push_back({dpi, quality});
        for (float fewer = usual_scan_dpi - 20; fewer >= lowest_dpi; fewer -= 20)
            steps.push_back({fewer, lowest_quality + 2});
        return steps;
    }

    // How large all pictures get with each step, going by some of them.
    Result<std::vector<double>> estimate_sizes_of_all(const std::vector<Packing>& steps) {
        constexpr std::size_t most_samples = 8;
        const std::size_t samples = std::min(pictures_.size(), most_samples);
        const auto sample = [&](std::size_t i) -> const Picture& {
            return pictures_[i * pictures_.size() / samples];
        };
        std::vector<MeasuredSizes> sizes(samples);
        TRY(for_pictures(samples, [&](std::size_t i) { sizes[i] = measure_sizes(sample(i)); }));
        double before = 0;
        std::vector<double> after(steps.size());
        for (std::size_t i = 0; i < samples; ++i) {
            before += static_cast<double>(sample(i).size);
            for (std::size_t s = 0; s < steps.size(); ++s) {
                // Fewer pixels hold more detail each.
                constexpr double shrinking = 1.65;
                after[s] += size_at(sizes[i], steps[s].quality) *
                            std::pow(static_cast<double>(scale_to(sample(i), steps[s].dpi)), shrinking);
            }
        }
        for (double& size : after) size *= size_of_pictures() / std::max(before, 1.0);
        return after;
    }

    std::string_view original_;
    const ImageRecompression& settings_;
    const std::atomic<bool>& cancel_;
    const CompressionProgress& progress_;
    QPDF pdf_;
    std::optional<std::string> best_;  // none: nothing is smaller than the original
    std::vector<Picture> pictures_;
};

}  // namespace

Result<std::string> shrink_pdf(std::string_view pdf, const ImageRecompression& settings,
                               const std::atomic<bool>& cancel, const CompressionProgress& progress) {
    try {
        return Shrinker(pdf, settings, cancel, progress).run();
    } catch (const std::exception& error) {
        return fail("Không thể nén PDF", Error(error.what()));
    }
}

Result<> check_compressible(std::string_view pdf) {
    const std::atomic<bool> never = false;
    try {
        return Shrinker(pdf, {}, never, {}).open();
    } catch (const std::exception& error) {
        return fail("Không thể nén PDF", Error(error.what()));
    }
}

}  // namespace lumora::pdf_ops
