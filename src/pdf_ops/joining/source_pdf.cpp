#include "pdf_ops/joining/source_pdf.h"

#include <sys/mman.h>
#include <sys/stat.h>

#include <cerrno>
#include <cmath>
#include <qpdf/QPDFExc.hh>
#include <set>

#include "pdf_ops/objects/page_attributes.h"
#include "platform/files.h"

namespace lumora::pdf_ops {
namespace {

// Hands each picture, also of those in groups, to `act` with the list and the name that it is drawn by.
template <typename Act>
void visit_pictures(QPDFObjectHandle resources, Act act, std::set<QPDFObjGen>& seen) {
    QPDFObjectHandle drawn = resources.getKeyIfDict("/XObject");
    if (!drawn.isDictionary() || (drawn.isIndirect() && !seen.insert(drawn.getObjGen()).second)) return;
    for (auto& [name, object] : drawn.getDictAsMap()) {
        if (!object.isStream()) continue;
        if (object.getDict().getKey("/Subtype").isNameAndEquals("/Image"))
            act(drawn, name, object);
        else if (seen.insert(object.getObjGen()).second)
            visit_pictures(object.getDict().getKey("/Resources"), act, seen);
    }
}

}  // namespace

SourcePdf::Mapping::~Mapping() {
    if (bytes) munmap(bytes, size);
}

Result<std::unique_ptr<SourcePdf>> SourcePdf::open(const std::filesystem::path& path) {
    const File file = TRY(open_regular_file_limited(path, max_image_file_bytes));
    const std::string failure = "Không thể nạp cấu trúc PDF: " + path.string();
    struct stat status {};
    if (fstat(file.descriptor(), &status) != 0) return fail(failure, system_error(errno));
    const Error damaged("Tệp không phải PDF hoặc đã hỏng");
    if (status.st_size == 0) return fail(failure, damaged);
    auto source = std::make_unique<SourcePdf>();
    source->path_ = path;
    // Thousands of files may be joined: a mapping keeps none of them open.
    source->mapping_.size = static_cast<std::size_t>(status.st_size);
    void* bytes = mmap(nullptr, source->mapping_.size, PROT_READ, MAP_PRIVATE, file.descriptor(), 0);
    if (bytes == MAP_FAILED) return fail(failure, system_error(errno));
    source->mapping_.bytes = bytes;
    try {
        source->pdf_.setSuppressWarnings(true);
        source->pdf_.processMemoryFile("PDF", static_cast<const char*>(bytes), source->mapping_.size);
        source->pages_ = source->pdf_.getAllPages();
    } catch (const QPDFExc& error) {
        if (error.getErrorCode() == qpdf_e_password)
            return fail(failure, Error("Tệp được bảo vệ bằng mật khẩu"));
        if (error.getErrorCode() == qpdf_e_damaged_pdf) return fail(failure, damaged);
        return fail(failure, Error(error.what()));
    } catch (const std::exception& error) {
        return fail(failure, Error(error.what()));
    }
    return source;
}

void SourcePdf::drop_pictures(std::size_t page) {
    if (page >= pages_.size()) return;
    QPDFObjectHandle nothing = pdf_.newStream("");
    nothing.getDict().replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    nothing.getDict().replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
    nothing.getDict().replaceKey("/BBox", make_pdf_box({}));
    std::set<QPDFObjGen> seen;
    visit_pictures(
        find_inherited_page_attribute(pages_[page], "/Resources"),
        [&](QPDFObjectHandle& drawn, const std::string& name, QPDFObjectHandle&) {
            drawn.replaceKey(name, nothing);
        },
        seen);
}

double SourcePdf::picture_dpi(std::size_t page) {
    if (page >= pages_.size()) return 0;
    const auto box = read_visible_box(pages_[page]);
    if (!box || !(box->width() > 0 && box->height() > 0)) return 0;
    double pixels = 0;
    std::set<QPDFObjGen> seen;
    visit_pictures(
        resources_for(find_inherited_page_attribute(pages_[page], "/Resources"),
                      pages_[page].getKey("/Contents")),
        [&](QPDFObjectHandle&, const std::string&, QPDFObjectHandle& picture) {
            double width = 0, height = 0;
            if (picture.getDict().getKey("/Width").getValueAsNumber(width) &&
                picture.getDict().getKey("/Height").getValueAsNumber(height))
                pixels += width * height;
        },
        seen);
    return 72 * std::sqrt(pixels / (box->width() * box->height()));
}

}  // namespace lumora::pdf_ops
