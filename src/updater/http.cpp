#include "updater/http.h"

#include <curl/curl.h>
#include <fmt/format.h>

#include <cstdlib>
#include <memory>

namespace lumora::updater {
namespace {

struct Transfer {
    CURL* curl;
    long wanted_status;
    const std::function<bool(std::string_view)>& take;
    const std::atomic<bool>* cancel;

    [[nodiscard]] long status() const {
        long status = 0;
        curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
        return status;
    }
};

std::size_t take_bytes(char* bytes, std::size_t, std::size_t size, void* data) {
    const auto& transfer = *static_cast<Transfer*>(data);
    const bool wanted = transfer.status() == transfer.wanted_status;
    return wanted && transfer.take({bytes, size}) ? size : CURL_WRITEFUNC_ERROR;
}

int check_cancel(void* data, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    const auto* cancel = static_cast<Transfer*>(data)->cancel;
    return cancel && *cancel ? 1 : 0;
}

}  // namespace

Result<long> http_get(const HttpRequest& request, const std::function<bool(std::string_view)>& take) {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), &curl_easy_cleanup);
    if (started != CURLE_OK || !curl) return fail("Không khởi động được libcurl");
    Transfer transfer{curl.get(), request.range ? 206L : 200L, take, request.cancel};
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_USERAGENT, "LumoraOCREditor-Updater/1.0");
    set(CURLOPT_PROTOCOLS_STR, "https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_CONNECTTIMEOUT, 10L);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);  // a long download is fine, a silent server is not
    set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(request.patience.count()));
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_WRITEFUNCTION, &take_bytes);
    set(CURLOPT_WRITEDATA, &transfer);
    set(CURLOPT_NOPROGRESS, 0L);
    set(CURLOPT_XFERINFOFUNCTION, &check_cancel);
    set(CURLOPT_XFERINFODATA, &transfer);
    if (const char* certificates = std::getenv("SSL_CERT_FILE")) set(CURLOPT_CAINFO, certificates);
    std::string range;
    if (request.range) {
        range = fmt::format("{}-{}", request.range->first, request.range->last);
        set(CURLOPT_RANGE, range.c_str());
    }
    const CURLcode code = curl_easy_perform(curl.get());
    const long status = transfer.status();
    if (code == CURLE_OK || (code == CURLE_WRITE_ERROR && status != transfer.wanted_status)) return status;
    return fail("Không tải được từ máy chủ cập nhật", Error(curl_easy_strerror(code)));
}

}  // namespace lumora::updater
