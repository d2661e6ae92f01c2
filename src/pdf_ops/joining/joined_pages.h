#pragma once

#include <map>
#include <memory>
#include <qpdf/QPDF.hh>
#include <vector>

#include "pdf_ops/joining/placed_page.h"
#include "pdf_ops/joining/written_pdf.h"

// For .cpp files only.
namespace lumora::pdf_ops {

// A PDF put together from pages of others, with what leads from one page to another. Whatever is drawn anew
// comes from classes that derive from this one: joining alone needs neither fonts nor picture formats.
class JoinedPages {
  public:
    explicit JoinedPages(std::vector<PageSlot> slots = {}) : slots_(std::move(slots)) { output_.emptyPDF(); }
    virtual ~JoinedPages() = default;

    // Adds all pages of a file.
    [[nodiscard]] Result<> add_file(const std::filesystem::path& path, PageFitMode fit_mode);

    [[nodiscard]] Result<> build();

    // After build(): a file that the pages were made from, though they may all come from others now.
    void leave_behind(const std::filesystem::path& path);

    // After build(): hands the finished file to `write` in pieces.
    [[nodiscard]] WrittenPdf write(const WriteOutput& write);

  protected:
    // The page of a slot, without what lies over it.
    [[nodiscard]] virtual Result<PlacedPage> make_page(std::size_t index);
    [[nodiscard]] virtual Result<> draw_overlays() { return {}; }
    // What a bookmark may tell.
    [[nodiscard]] virtual std::string cover_title(const std::string& title) const { return title; }

    [[nodiscard]] Result<SourcePdf*> open_source(const std::filesystem::path& path);

    std::vector<PageSlot> slots_;
    QPDF output_;
    std::vector<PlacedPage> pages_;  // one for each slot

  private:
    [[nodiscard]] Result<> open_sources();
    void copy_connections();

    std::map<std::filesystem::path, std::unique_ptr<SourcePdf>> by_path_;
    std::vector<SourcePdf*> sources_;  // in the order of their first pages
    std::vector<SourcePdf*> left_behind_;
};

}  // namespace lumora::pdf_ops
