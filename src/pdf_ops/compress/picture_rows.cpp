#include "pdf_ops/compress/picture_rows.h"

// Wants FILE, but doesn't ask for it.
#include <cstdio>
//
#include <jpeglib.h>

#include <algorithm>
#include <csetjmp>
#include <cstdlib>

namespace lumora::pdf_ops {
namespace {

// The library reports an error by not returning. Every call into it stands behind a setjmp of this
// object, in a function without anything that would need to be destroyed.
struct JpegErrors {
    jpeg_error_mgr base;
    std::jmp_buf back;

    void install(jpeg_error_mgr*& place) {
        place = jpeg_std_error(&base);
        base.error_exit = [](j_common_ptr failed) {
            std::longjmp(reinterpret_cast<JpegErrors*>(failed->err)->back, 1);
        };
        base.output_message = [](j_common_ptr) {};
    }
};

J_COLOR_SPACE color_space(std::uint32_t channels) {
    return channels == 1 ? JCS_GRAYSCALE : channels == 3 ? JCS_RGB : JCS_CMYK;
}

class JpegRows : public PictureRows {
  public:
    JpegRows() {
        errors_.install(info_.err);
        jpeg_create_decompress(&info_);
    }
    ~JpegRows() override { jpeg_destroy_decompress(&info_); }
    JpegRows(const JpegRows&) = delete;
    JpegRows& operator=(const JpegRows&) = delete;

    bool open(std::string_view jpeg, const PictureShape& expected) {
        if (setjmp(errors_.back)) return false;
        jpeg_mem_src(&info_, reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size());
        jpeg_save_markers(&info_, JPEG_APP0 + 14, 16);
        if (jpeg_read_header(&info_, TRUE) != JPEG_HEADER_OK) return false;
        if (info_.image_width != expected.width || info_.image_height != expected.height ||
            static_cast<std::uint32_t>(info_.num_components) != expected.channels)
            return false;
        // Readers take the marker for a sign of inverted colours, and a new file will have it.
        if (expected.channels == 4 && !info_.saw_Adobe_marker) return false;
        shape = expected;
        info_.out_color_space = color_space(expected.channels);
        // The new file halves the colours again: blurred between, they would only lose.
        info_.do_fancy_upsampling = FALSE;
        // A small file can ask for the whole picture to be gone through thousands of times.
        progress_.progress_monitor = [](j_common_ptr reader) {
            constexpr int most_scans = 500;
            if (reinterpret_cast<j_decompress_ptr>(reader)->input_scan_number > most_scans)
                reader->err->error_exit(reader);
        };
        info_.progress = &progress_;
        return jpeg_start_decompress(&info_) != 0;
    }

    bool read(std::uint8_t* row) override {
        if (setjmp(errors_.back)) return false;
        return jpeg_read_scanlines(&info_, &row, 1) == 1;
    }

    bool skip(std::uint32_t rows) override {
        if (setjmp(errors_.back)) return false;
        return jpeg_skip_scanlines(&info_, rows) == rows;
    }

    [[nodiscard]] bool intact() const override { return errors_.base.num_warnings == 0; }

  private:
    jpeg_decompress_struct info_{};
    jpeg_progress_mgr progress_{};
    JpegErrors errors_;
};

class PixelRows : public PictureRows {
  public:
    PixelRows(std::string_view pixels, const PictureShape& expected) : rest_(pixels) { shape = expected; }

    bool read(std::uint8_t* row) override {
        std::copy_n(rest_.data(), shape.stride(), row);
        return skip(1);
    }

    bool skip(std::uint32_t rows) override {
        rest_.remove_prefix(rows * shape.stride());
        return true;
    }

  private:
    std::string_view rest_;
};

}  // namespace

std::unique_ptr<PictureRows> rows_of_pixels(std::string_view pixels, const PictureShape& shape) {
    if (pixels.size() < shape.stride() * shape.height) return nullptr;
    return std::make_unique<PixelRows>(pixels, shape);
}

std::unique_ptr<PictureRows> rows_of_jpeg(std::string_view jpeg, const PictureShape& shape) {
    auto rows = std::make_unique<JpegRows>();
    if (!rows->open(jpeg, shape)) return nullptr;
    return rows;
}

namespace {

// Where the library puts the file. Its own way of growing a buffer loses it when something fails.
struct JpegOutput {
    jpeg_destination_mgr base{};
    JOCTET* bytes = nullptr;
    std::size_t capacity = 0;

    void install(jpeg_compress_struct& info) {
        base.init_destination = [](j_compress_ptr writer) { of(writer).grow(writer, 0); };
        base.empty_output_buffer = [](j_compress_ptr writer) -> boolean {
            of(writer).grow(writer, of(writer).capacity);
            return TRUE;
        };
        base.term_destination = [](j_compress_ptr) {};
        info.dest = &base;
    }
    ~JpegOutput() { std::free(bytes); }

    [[nodiscard]] std::size_t size() const { return capacity - base.free_in_buffer; }

  private:
    static JpegOutput& of(j_compress_ptr writer) { return *reinterpret_cast<JpegOutput*>(writer->dest); }

    void grow(j_compress_ptr writer, std::size_t used) {
        const std::size_t larger = std::max<std::size_t>(2 * capacity, 1 << 16);
        auto* grown = static_cast<JOCTET*>(std::realloc(bytes, larger));
        if (!grown) writer->err->error_exit(reinterpret_cast<j_common_ptr>(writer));
        bytes = grown;
        capacity = larger;
        base.next_output_byte = bytes + used;
        base.free_in_buffer = capacity - used;
    }
};

}  // namespace

struct JpegWriter::State {
    jpeg_compress_struct info{};
    JpegErrors errors;
    JpegOutput output;
    bool failed = false;

    void open(const PictureShape& shape, int quality) {
        errors.install(info.err);
        if (setjmp(errors.back)) {
            failed = true;
            return;
        }
        jpeg_create_compress(&info);
        output.install(info);
        info.image_width = shape.width;
        info.image_height = shape.height;
        info.input_components = static_cast<int>(shape.channels);
        info.in_color_space = color_space(shape.channels);
        jpeg_set_defaults(&info);
        if (shape.channels == 4) jpeg_set_colorspace(&info, JCS_YCCK);
        jpeg_set_quality(&info, quality, TRUE);
        jpeg_start_compress(&info, TRUE);
    }
};

JpegWriter::JpegWriter(const PictureShape& shape, int quality) : state_(std::make_unique<State>()) {
    state_->open(shape, quality);
}

JpegWriter::~JpegWriter() {
    jpeg_destroy_compress(&state_->info);
}

void JpegWriter::write(const std::uint8_t* row) {
    State& state = *state_;
    if (state.failed) return;
    if (setjmp(state.errors.back)) {
        state.failed = true;
        return;
    }
    JSAMPROW line = const_cast<JSAMPROW>(row);
    jpeg_write_scanlines(&state.info, &line, 1);
}

std::string JpegWriter::finish() {
    State& state = *state_;
    if (state.failed || setjmp(state.errors.back)) return {};
    jpeg_finish_compress(&state.info);
    return {state.output.bytes, state.output.bytes + state.output.size()};
}

}  // namespace lumora::pdf_ops
