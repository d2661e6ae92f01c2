#include "onnx_env/session.h"

#include <dlfcn.h>

// The library is loaded on first use, so its functions cannot be bound at the start.
#define ORT_API_MANUAL_INIT
#include <onnxruntime_cxx_api.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <thread>

#include "platform/files.h"
#include "platform/runtime_library.h"

extern "C" {
extern const char lumora_model_layout[], lumora_model_layout_end[];
extern const char lumora_model_table[], lumora_model_table_end[];
extern const char lumora_model_lines[], lumora_model_lines_end[];
extern const char lumora_model_print[], lumora_model_print_end[];
extern const char lumora_model_people[], lumora_model_people_end[];
}

namespace lumora {

class OnnxEnvironment {
  public:
    Ort::Env env{ORT_LOGGING_LEVEL_ERROR, "lumora"};
};

namespace {

struct Model {
    std::string_view label;
    const char* begin;
    const char* end;
};

const Model models[] = {
    {"pp-doclayout-s", lumora_model_layout, lumora_model_layout_end},
    {"slanet_plus", lumora_model_table, lumora_model_table_end},
    {"line-reader", lumora_model_lines, lumora_model_lines_end},
    {"print-finder", lumora_model_print, lumora_model_print_end},
    {"people", lumora_model_people, lumora_model_people_end},
};

// The library would report its use to its makers, and leave a log in the temporary folder for each run.
// Before main(), while no other thread reads the environment.
const int without_reports = setenv("ORT_DISABLE_TELEMETRY", "1", 1);

// Binds the functions of the library to the C++ interface, once a process.
Result<> load_runtime() {
    const char* named = std::getenv("ORVI_ONNXRUNTIME");
    const std::filesystem::path path =
        named && *named ? std::filesystem::path(named) : executable_folder() / "libonnxruntime.so";
    void* library = TRY(load_runtime_library(path));
    const auto get_base = reinterpret_cast<const OrtApiBase* (*)()>(dlsym(library, "OrtGetApiBase"));
    const OrtApi* api = get_base ? get_base()->GetApi(ORT_API_VERSION) : nullptr;
    if (!api) return fail(path.string());
    Ort::InitApi(api);
    return {};
}

}  // namespace

Result<std::shared_ptr<OnnxEnvironment>> get_onnx_environment() {
    static std::mutex lock;
    static std::shared_ptr<OnnxEnvironment> environment;
    const std::lock_guard guard(lock);
    if (environment) return environment;
    if (const auto loaded = load_runtime(); !loaded)
        return fail("Không thể nạp ONNX Runtime: " + loaded.error().with_causes());
    try {
        environment = std::make_shared<OnnxEnvironment>();
    } catch (const std::exception& error) {
        return fail(std::string("Không thể nạp ONNX Runtime: ") + error.what());
    }
    return environment;
}

struct OnnxSession::Impl {
    std::shared_ptr<OnnxEnvironment> environment;  // outlives the session
    mutable Ort::Session session;
};

OnnxSession::OnnxSession(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
OnnxSession::OnnxSession(OnnxSession&&) noexcept = default;
OnnxSession& OnnxSession::operator=(OnnxSession&&) noexcept = default;
OnnxSession::~OnnxSession() = default;

Result<OnnxSession> create_onnx_session(const std::shared_ptr<OnnxEnvironment>& environment,
                                        std::string_view label, int threads) {
    const auto model = std::ranges::find(models, label, &Model::label);
    if (!environment || model == std::end(models))
        return fail("Không thể nạp mô hình: " + std::string(label));
    if (threads <= 0) threads = std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 2, 4);
    try {
        Ort::SessionOptions options;
        options.SetGraphOptimizationLevel(ORT_ENABLE_ALL);
        options.SetIntraOpNumThreads(threads);
        options.SetInterOpNumThreads(1);
        // Waiting threads sleep: spinning would take the cores from the pages beside this one.
        options.AddConfigEntry("session.intra_op.allow_spinning", "0");
        options.AddConfigEntry("session.set_denormal_as_zero", "1");
        Ort::Session session(environment->env, model->begin,
                             static_cast<std::size_t>(model->end - model->begin), options);
        return OnnxSession(std::make_unique<OnnxSession::Impl>(environment, std::move(session)));
    } catch (const std::exception& error) {
        return fail("Không thể nạp mô hình: " + std::string(label), Error(error.what()));
    }
}

Result<std::vector<FloatTensor>> OnnxSession::run(std::span<const NamedInput> inputs,
                                                  std::span<const char* const> output_names) const {
    try {
        const auto memory = Ort::MemoryInfo::CreateCpu(OrtArenaAllocator, OrtMemTypeDefault);
        std::vector<const char*> names;
        std::vector<Ort::Value> values;
        for (const NamedInput& input : inputs) {
            names.push_back(input.name);
            // The interface asks for writable memory but leaves inputs as they are.
            values.push_back(Ort::Value::CreateTensor<float>(memory, const_cast<float*>(input.values.data()),
                                                             input.values.size(), input.shape.data(),
                                                             input.shape.size()));
        }
        const auto results = impl_->session.Run(Ort::RunOptions(), names.data(), values.data(), values.size(),
                                                output_names.data(), output_names.size());
        std::vector<FloatTensor> outputs;
        for (const Ort::Value& result : results) {
            if (!result.IsTensor()) return fail("Kết quả của mô hình không phải tensor");
            const auto info = result.GetTensorTypeAndShapeInfo();
            if (info.GetElementType() != ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT)
                return fail("Kết quả của mô hình không phải số thực");
            const float* data = result.GetTensorData<float>();
            outputs.push_back({info.GetShape(), {data, data + info.GetElementCount()}});
        }
        return outputs;
    } catch (const std::exception& error) {
        return fail(error.what());
    }
}

std::string OnnxSession::property(std::string_view name) const {
    try {
        Ort::AllocatorWithDefaultOptions allocator;
        const auto text = impl_->session.GetModelMetadata().LookupCustomMetadataMapAllocated(
            std::string(name).c_str(), allocator);
        return text ? text.get() : "";
    } catch (const std::exception&) {
        return "";
    }
}

}  // namespace lumora
