#include "command/open_source.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>

#include "base/log.h"
#include "base/text.h"
#include "command/kept_source.h"
#include "platform/files.h"
#include "store/image_file.h"
#include "store/recent_files.h"

namespace lumora::command {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t whole_hash_bytes = 16 * mebibyte;
constexpr std::size_t sample_bytes = 65'536;
constexpr std::size_t hash_digits_in_id = 8;
constexpr std::size_t max_stem_units = 240;                          // of UTF-16
constexpr std::size_t max_stem_bytes = 255 - 1 - hash_digits_in_id;  // a file name has 255 bytes

Result<fs::path> resolve(const fs::path& path) {
    std::error_code error;
    fs::path canonical = fs::canonical(path, error);
    if (error) return std::unexpected(system_error(error.value()));
    return canonical;
}

// The size and three parts of the file: enough for a PDF, which ends in a table of the
// places of all its objects.
Result<std::string> hash_samples(const File& file, std::uint64_t size) {
    static_assert(std::endian::native == std::endian::little);
    std::string content(reinterpret_cast<const char*>(&size), sizeof size);
    std::array<char, sample_bytes> block;
    for (const std::uint64_t offset : {std::uint64_t{0}, size / 2, size - sample_bytes}) {
        const ssize_t count =
            pread(file.descriptor(), block.data(), block.size(), static_cast<off_t>(offset));
        if (count < 0) return std::unexpected(system_error(errno));
        content.append(block.data(), static_cast<std::size_t>(count));
    }
    return sha256_hex(content);
}

// The file name as the beginning of a folder name.
std::string project_stem(const fs::path& path) {
    std::string stem = path.stem().string();
    const std::u32string letters = to_utf32(stem);
    if (stem.empty() || to_utf8(letters) != stem) return "document";
    std::size_t units = 0;
    std::size_t count = 0;
    while (count < letters.size()) {
        units += letters[count] > 0xFFFF ? 2 : 1;
        if (units > max_stem_units) break;
        ++count;
    }
    stem = cut_to_bytes(to_utf8(std::u32string_view(letters).substr(0, count)), max_stem_bytes);
    std::ranges::replace(stem, '\\', '_');  // no project id may hold one
    return stem;
}

void add_pending_pages(Document& document, std::uint64_t page_count) {
    document.page_count = page_count;
    for (std::uint64_t i = document.pages.size(); i < page_count; ++i)
        document.pages.push_back({.index = i, .status = PageStatus::Pending});
}

Document new_document(ProjectIdentity identity, const fs::path& path, std::uint64_t page_count) {
    Document document;
    document.doc_id = std::move(identity.project_id);
    document.source_hash = std::move(identity.source_hash);
    document.source_path = path.string();
    add_pending_pages(document, page_count);
    return document;
}

// The project of the same content under a name that no file has any more.
std::optional<Document> find_renamed(const ProjectStore& store, const Document& file) {
    const std::string end = file.doc_id.substr(file.doc_id.size() - hash_digits_in_id - 1);
    std::error_code error;
    for (fs::directory_iterator folders(store.root(), error); !error && folders != fs::directory_iterator();
         folders.increment(error)) {
        const std::string project = folders->path().filename().string();
        if (!project.ends_with(end)) continue;
        auto known = store.load_document(project);
        std::error_code gone;
        if (known && known->source_hash == file.source_hash && known->page_count == file.page_count &&
            !fs::exists(known->source_path, gone))
            return std::move(*known);
    }
    return std::nullopt;
}

// What was recognised and corrected goes along with a renamed file. The old project stays: it may be open.
void take_pages_of_renamed(const ProjectStore& store, Document& document) {
    const auto old = find_renamed(store, document);
    if (!old) return;
    const auto from = store.project_subdir(old->doc_id, "pages"),
               to = store.project_subdir(document.doc_id, "pages");
    if (!from || !to) return;
    constexpr auto all = fs::copy_options::recursive | fs::copy_options::skip_existing;
    std::error_code error;
    fs::create_directories(*to, error);
    // Files of a project are replaced, never changed: both can share them, if the disk knows that.
    fs::copy(*from, *to, all | fs::copy_options::create_hard_links, error);
    if (error) fs::copy(*from, *to, all, error);
    if (error) log(LogLevel::Warn, "lumora_ocr::command", system_error(error.value()).message);
    document.options = old->options;
    document.pages = old->pages;
}

}  // namespace

Result<std::string> hash_source(const fs::path& path, bool pdf) {
    const std::uint64_t limit = pdf ? max_pdf_file_bytes : max_image_file_bytes;
    File file = TRY(open_regular_file_limited(path, limit));
    const off_t size = lseek(file.descriptor(), 0, SEEK_END);
    if (size < 0 || lseek(file.descriptor(), 0, SEEK_SET) < 0) return std::unexpected(system_error(errno));
    // Two uncompressed scans can agree in size and in white samples, so pictures count whole.
    const bool by_samples = pdf && static_cast<std::uint64_t>(size) > whole_hash_bytes;
    return by_samples ? hash_samples(file, static_cast<std::uint64_t>(size))
                      : hash_file_sha256_hex(std::move(file), limit);
}

Result<ProjectIdentity> compute_project_identity(const fs::path& path) {
    std::string hash = TRY(hash_source(path, is_pdf_source(path)));
    return ProjectIdentity{project_stem(path) + "_" + hash.substr(0, hash_digits_in_id), std::move(hash)};
}

Result<Document> open_document_source(CommandContext& context, const fs::path& path) {
    const auto canonical = resolve(path);
    if (!canonical) return fail("Không thể mở " + path.string(), canonical.error());
    ProjectIdentity identity = TRY(compute_project_identity(*canonical));
    const bool pdf = is_pdf_source(*canonical);
    // Its pages are read by the path that the record keeps, which is text.
    if (pdf && to_utf8(to_utf32(canonical->native())) != canonical->native())
        return fail("Tên tệp hoặc thư mục có ký tự hỏng: " + path.string() + ". Hãy đổi tên rồi mở lại.");
    const std::uint64_t page_count =
        pdf ? TRY(context.pdf.count_pdf_pages(*canonical)) : count_image_pages(*canonical);

    ProjectStore& store = *context.store;
    auto stored = store.load_document(identity.project_id);
    // Of a TIFF file earlier versions knew the first page only, which may have been corrected since.
    if (stored && !pdf && stored->source_hash == identity.source_hash && stored->page_count < page_count) {
        add_pending_pages(*stored, page_count);
        TRY(store.save_document(*stored));
    }
    const bool same_content =
        stored && stored->source_hash == identity.source_hash && stored->page_count == page_count;
    if (same_content) {
        if (stored->source_path == canonical->string()) return stored;
        // The file was moved: pages still to be read are at the new place.
        stored->source_path = canonical->string();
        TRY(store.save_document(*stored));
        return stored;
    }
    // Anything else may pass, and a new document would forget what was recognised.
    if (!stored && !stored.error().is_not_found() && !stored.error().invalid_content)
        return std::unexpected(stored.error());

    const RgbImage image = pdf ? RgbImage() : TRY(load_image_with_limits(*canonical));
    // Pages of the other content would pass for those of this one.
    if (stored) {
        TRY(store.remove_pages(identity.project_id));
        forget_source(store, identity.project_id);
    }
    Document document = new_document(std::move(identity), *canonical, page_count);
    if (!stored && stored.error().is_not_found()) take_pages_of_renamed(store, document);
    TRY(store.save_document(document));
    if (!pdf) TRY(store.save_page_image(document.doc_id, 0, PageImageKind::Raw, image));
    return document;
}

Result<std::string> resolve_project_id_for_source(const ProjectStore& store, const fs::path& path) {
    ProjectIdentity identity = TRY(compute_project_identity(TRY(resolve(path))));
    const Document document = TRY(store.load_document(identity.project_id));
    if (document.source_hash != identity.source_hash) return fail("Dữ liệu OCR thuộc một nguồn khác");
    return std::move(identity.project_id);
}

std::optional<std::string> project_id_for_slot_source(const ProjectStore& store, const Document& document,
                                                      const fs::path& source) {
    if (auto id = project_of_kept_source(store, source)) return id;
    if (source == document.source_path) return document.doc_id;
    std::error_code error;
    if (fs::canonical(source, error) == document.source_path && !error) return document.doc_id;
    if (auto id = resolve_project_id_for_source(store, source)) return std::move(*id);
    return std::nullopt;
}

void save_open_history(CommandContext& context, const fs::path& path, std::vector<fs::path>& recent) {
    push_recent_file(recent, path);
    (void)context.start_thread([root = context.store->root(), path] {
        if (const auto saved = update_recent_files(root, path); !saved)
            log(LogLevel::Debug, "lumora_ocr::command",
                fmt::format("Không lưu được lịch sử mở tệp: {}", saved.error().with_causes()));
    });
}

std::vector<fs::path> recent_files_or_empty(const CommandContext& context) {
    return load_recent_files(context.store->root()).value_or(std::vector<fs::path>{});
}

}  // namespace lumora::command
