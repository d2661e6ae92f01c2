/*
 * Appends encoded pictures to one temporary file, made at the first add, and keeps only their
 * offsets, sizes and extensions in memory.
 */
#include <cerrno>
#include <cstdio>

#include "export/docx/format/model.h"

namespace lumora::docx {

struct MediaStore::Spill {
    std::FILE* file = std::tmpfile();
    std::uint64_t size = 0;
    ~Spill() {
        if (file) std::fclose(file);
    }
};

// Defined here, where Spill is complete, since the unique_ptr must be able to delete it.
MediaStore::MediaStore() = default;
MediaStore::MediaStore(MediaStore&&) noexcept = default;
MediaStore& MediaStore::operator=(MediaStore&&) noexcept = default;
MediaStore::~MediaStore() = default;

Result<std::size_t> MediaStore::add(std::string_view bytes, std::string extension) {
    if (!spill_) spill_ = std::make_unique<Spill>();
    // The flush is needed because the raw descriptor is handed out, and reads through it miss what
    // stdio still buffers.
    if (!spill_->file || std::fwrite(bytes.data(), 1, bytes.size(), spill_->file) != bytes.size() ||
        std::fflush(spill_->file) != 0)
        return std::unexpected(system_error(errno));
    items_.push_back({spill_->size, bytes.size(), std::move(extension)});
    spill_->size += bytes.size();
    return items_.size() - 1;
}

int MediaStore::descriptor() const {
    return spill_ && spill_->file ? fileno(spill_->file) : -1;
}

}  // namespace lumora::docx
