#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>

#include "base/image.h"
#include "base/result.h"
#include "onnx_env/session.h"
#include "store/records.h"

// The neural model that reads the structure of a table from its picture.
namespace lumora::table {

// Any number of threads may use one model at the same time.
class SlanetModel {
  public:
    explicit SlanetModel(OnnxSession session) : session_(std::move(session)) {}
    [[nodiscard]] const OnnxSession& session() const { return session_; }

  private:
    OnnxSession session_;
};

[[nodiscard]] Result<SlanetModel> load_slanet_model();

// Loads the model when somebody first needs it. Keep one for a whole run: all its pages
// share the model, and a failed load is tried and reported once.
class LazySlanetModel {
  public:
    [[nodiscard]] const SlanetModel* get();  // null: not to be had

  private:
    std::once_flag once_;
    std::optional<SlanetModel> model_;
};

// The one table that a picture shows, with the texts of `lines`; both in pixels of `image`.
// None when the picture is smaller than 50 pixels or shows no table.
[[nodiscard]] Result<std::optional<Table>> recognize_table_structure(const SlanetModel& model,
                                                                     const RgbImage& image,
                                                                     std::uint64_t page_index,
                                                                     std::span<const Line> lines);

}  // namespace lumora::table
