#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Neural models through ONNX Runtime, which is loaded on first use.
namespace lumora {

class OnnxEnvironment;

// One per process, made by the first call that succeeds. The library stands beside the
// executable; ORVI_ONNXRUNTIME can name another place for it.
[[nodiscard]] Result<std::shared_ptr<OnnxEnvironment>> get_onnx_environment();

struct FloatTensor {
    std::vector<std::int64_t> shape;
    std::vector<float> values;
};

struct NamedInput {
    const char* name;
    std::vector<std::int64_t> shape;
    std::span<const float> values;  // only read during the run
};

// A loaded model. Several threads may run one session at the same time.
class OnnxSession {
  public:
    OnnxSession(OnnxSession&&) noexcept;
    OnnxSession& operator=(OnnxSession&&) noexcept;
    ~OnnxSession();

    // Outputs in the order of `output_names`. An output that is not of floats is an error.
    [[nodiscard]] Result<std::vector<FloatTensor>> run(std::span<const NamedInput> inputs,
                                                       std::span<const char* const> output_names) const;

    // A text that the model carries under this name; empty when there is none.
    [[nodiscard]] std::string property(std::string_view name) const;

  private:
    friend Result<OnnxSession> create_onnx_session(const std::shared_ptr<OnnxEnvironment>&, std::string_view,
                                                   int);
    struct Impl;
    explicit OnnxSession(std::unique_ptr<Impl> impl);
    std::unique_ptr<Impl> impl_;
};

// Loads the model with this label out of the executable: "pp-doclayout-s", "slanet_plus",
// "line-reader", "print-finder" or "people". `threads` 0: between 2 and 4, by the processor.
[[nodiscard]] Result<OnnxSession> create_onnx_session(const std::shared_ptr<OnnxEnvironment>& environment,
                                                      std::string_view label, int threads = 0);

}  // namespace lumora
