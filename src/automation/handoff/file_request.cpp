#include "automation/handoff/file_request.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>

#include "base/text.h"

namespace lumora::automation {
namespace {

struct ActionName {
    FileAction action;
    std::string_view word, key;  // on the command line, between programs
};

constexpr std::array<ActionName, 5> actions = {{{FileAction::Open, "open", "Open"},
                                                {FileAction::MergeA4, "merge-a4", "MergeA4"},
                                                {FileAction::Compress5Mb, "compress-5mb", "Compress5Mb"},
                                                {FileAction::OcrPro, "ocr-pro", "OcrPro"},
                                                {FileAction::RestoreFocus, "", "RestoreFocus"}}};

}  // namespace

Result<FileAction> parse_explorer_action(std::string_view text) {
    const std::string given = to_ascii_lower(trim(text));
    std::string word = given;
    std::ranges::replace(word, '_', '-');
    const auto found = std::ranges::find(actions, word, &ActionName::word);
    if (found != actions.end() && !word.empty()) return found->action;
    return fail(fmt::format(
        "Hành động Explorer không hợp lệ: '{}'. Hợp lệ: open, merge-a4, compress-5mb, ocr-pro", given));
}

Result<std::string> write_request(const FileRequest& request) {
    try {
        nlohmann::ordered_json json;
        json["action"] = std::ranges::find(actions, request.action, &ActionName::action)->key;
        json["paths"] = nlohmann::ordered_json::array();
        for (const auto& file : request.files) json["paths"].push_back(file.string());
        if (!request.activation.empty()) json["activation"] = request.activation;
        std::string text = json.dump();
        if (text.size() > max_request_bytes) return fail("Quá nhiều tệp trong một lần mở");
        return text;
    } catch (const std::exception& error) {
        return fail("Tên tệp không phải UTF-8", Error(error.what()));
    }
}

Result<FileRequest> read_request(std::string_view text) {
    try {
        const auto json = nlohmann::json::parse(text);
        const auto key = json.at("action").get<std::string>();
        const auto action = std::ranges::find(actions, key, &ActionName::key);
        if (action == actions.end()) return fail("Yêu cầu không rõ: " + key);
        FileRequest request{.action = action->action, .activation = json.value("activation", "")};
        for (const auto& path : json.at("paths")) {
            request.files.emplace_back(path.get<std::string>());
            // Relative to what? The two programs run in different folders.
            if (!request.files.back().is_absolute()) return fail("Đường dẫn không đầy đủ");
        }
        if (request.files.empty() != (request.action == FileAction::RestoreFocus))
            return fail("Yêu cầu không có tệp");
        return request;
    } catch (const std::exception& error) {
        return fail("Yêu cầu không đọc được", Error(error.what()));
    }
}

void RequestMerger::add(FileRequest request, Time now) {
    last_arrival_ = now;
    if (!pending_) {
        pending_ = std::move(request);
        return;
    }
    if (pending_->files.empty()) pending_->action = request.action;
    pending_->files.insert(pending_->files.end(), request.files.begin(), request.files.end());
    if (!request.activation.empty()) pending_->activation = std::move(request.activation);
}

std::optional<RequestMerger::Time> RequestMerger::due() const {
    if (!pending_) return std::nullopt;
    return pending_->files.empty() ? last_arrival_ : last_arrival_ + quiet_time;
}

FileRequest RequestMerger::take() {
    FileRequest request = *std::exchange(pending_, std::nullopt);
    std::ranges::sort(request.files);
    const auto again = std::ranges::unique(request.files);
    request.files.erase(again.begin(), again.end());
    return request;
}

}  // namespace lumora::automation
