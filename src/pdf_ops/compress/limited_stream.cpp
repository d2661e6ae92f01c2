#include "pdf_ops/compress/limited_stream.h"

#include <qpdf/Pipeline.hh>
#include <stdexcept>

namespace lumora::pdf_ops {
namespace {

class Collector : public Pipeline {
  public:
    explicit Collector(std::size_t limit) : Pipeline("collector", nullptr), limit_(limit) {}

    void write(const unsigned char* data, std::size_t size) override {
        if (size > limit_ - bytes.size()) {
            overflown = true;
            throw std::length_error("stream too large");
        }
        bytes.append(reinterpret_cast<const char*>(data), size);
    }
    void finish() override {}

    std::string bytes;
    bool overflown = false;

  private:
    std::size_t limit_;
};

}  // namespace

std::optional<std::string> decode_stream(QPDFObjectHandle stream, std::size_t limit) {
    Collector collector(limit);
    try {
        bool decoded = false;
        const bool whole = stream.pipeStreamData(&collector, &decoded, 0, qpdf_dl_specialized, true, false);
        if (whole && decoded && !collector.overflown) return std::move(collector.bytes);
    } catch (const std::exception&) {  // too large, or damaged
    }
    return std::nullopt;
}

}  // namespace lumora::pdf_ops
