#include "render/pdf_protocol.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

using namespace lumora;

// Both readers of the worker protocol on any bytes: the first byte says which one, and for
// replies which kind of request they answer.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    std::span<const std::uint8_t> rest(data + 1, size - 1);
    const ReadBytes read = [&](std::span<std::uint8_t> bytes) -> Result<bool> {
        if (rest.empty()) return false;
        if (rest.size() < bytes.size()) return fail("end");
        std::ranges::copy(rest.first(bytes.size()), bytes.begin());
        rest = rest.subspan(bytes.size());
        return true;
    };
    if (data[0] % 9 < 8) {
        (void)read_pdf_reply(read, static_cast<PdfWorkerRequest::Kind>(data[0] % 9));
        return 0;
    }

    // What was read must survive being sent on, whatever bytes the path has.
    const auto job = read_pdf_request(read);
    if (!job || !*job) return 0;
    const auto frame = encode_pdf_request(**job);
    if (!frame) return 0;
    rest = {reinterpret_cast<const std::uint8_t*>(frame->data()), frame->size()};
    const auto again = read_pdf_request(read);
    if (!again || !*again || (*again)->path != (*job)->path || !rest.empty()) std::abort();
    return 0;
}
