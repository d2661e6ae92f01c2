#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.h"
#include "store/overlays.h"
#include "store/page_slots.h"

// A preset is a named recipe that every file of a batch goes through.
namespace lumora::automation {

// Steps that change pages, done in their order before anything is written.
struct RemoveBlankPages {
    float sensitivity = 1;
    bool operator==(const RemoveBlankPages&) const = default;
};
struct BeautifyScan {
    bool operator==(const BeautifyScan&) const = default;
};
struct BalanceA4Frame {
    bool operator==(const BalanceA4Frame&) const = default;
};
struct AutoTrimMargins {
    bool operator==(const AutoTrimMargins&) const = default;
};
struct NormalizePaperA4 {
    PageFitMode policy = PageFitMode::KeepOriginal;
    bool operator==(const NormalizePaperA4&) const = default;
};
struct AutoRedactPatterns {
    bool operator==(const AutoRedactPatterns&) const = default;
};
struct ApplyWatermark {
    WatermarkConfig config;
    bool operator==(const ApplyWatermark&) const = default;
};
struct ApplyPageNumbers {
    PageNumberConfig config;
    bool operator==(const ApplyPageNumbers&) const = default;
};

// Steps that say what is written.
struct SplitByBlankSeparator {
    bool drop_separator_blanks = true;
    bool operator==(const SplitByBlankSeparator&) const = default;
};
struct CompressPdf {
    std::uint32_t target_dpi = 240;
    std::uint8_t jpeg_quality = 86;
    std::uint64_t max_bytes = 0;  // above 0, both give way for it
    bool operator==(const CompressPdf&) const = default;
};
// In old files only; a preset with it can no longer run.
struct LegacySizeSplit {
    bool operator==(const LegacySizeSplit&) const = default;
};
struct DestripeScan {
    bool operator==(const DestripeScan&) const = default;
};
struct RemoveRedSeal {
    bool operator==(const RemoveRedSeal&) const = default;
};
struct RunOcr {
    bool operator==(const RunOcr&) const = default;
};
struct ExportDocx {
    bool operator==(const ExportDocx&) const = default;
};
struct ExportXlsx {
    bool operator==(const ExportXlsx&) const = default;
};
struct AutoRenameFromOcr {
    bool operator==(const AutoRenameFromOcr&) const = default;
};

using AutomationStep = std::variant<RemoveBlankPages, BeautifyScan, BalanceA4Frame, AutoTrimMargins,
                                    NormalizePaperA4, AutoRedactPatterns, ApplyWatermark, ApplyPageNumbers,
                                    SplitByBlankSeparator, CompressPdf, LegacySizeSplit, DestripeScan,
                                    RemoveRedSeal, RunOcr, ExportDocx, ExportXlsx, AutoRenameFromOcr>;

template <typename... Steps>
[[nodiscard]] bool has_step(std::span<const AutomationStep> steps) {
    return std::ranges::any_of(
        steps, [](const AutomationStep& step) { return (std::holds_alternative<Steps>(step) || ...); });
}

// What the step does, as shown to the user.
[[nodiscard]] std::string_view step_label(const AutomationStep& step);

struct AutomationPreset {
    std::string id;
    std::string name;
    std::string description;
    std::string output_suffix;  // file name of the result; "{name}" stands for that of the input
    std::vector<AutomationStep> steps;
    bool is_custom = false;  // made by the user
    bool operator==(const AutomationPreset&) const = default;
};

// The presets that everybody has.
[[nodiscard]] std::vector<AutomationPreset> builtin_presets();

// By id or name, whatever the case of its ASCII letters; null when there is none.
[[nodiscard]] const AutomationPreset* find_preset(std::span<const AutomationPreset> presets,
                                                  std::string_view query);

// Adds a preset of the user, or changes the one that has this name. Gives its place.
[[nodiscard]] Result<std::size_t> create_custom_preset(std::vector<AutomationPreset>& presets,
                                                       std::string_view name,
                                                       std::vector<AutomationStep> steps,
                                                       std::string_view output_suffix);

// False for presets that everybody has.
bool remove_custom_preset(std::vector<AutomationPreset>& presets, std::size_t index);

}  // namespace lumora::automation
