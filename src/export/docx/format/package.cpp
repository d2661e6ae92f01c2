/*
 * Writes a document as a zip archive of XML parts and pictures. The XML is first built in memory
 * as strings, while relations tie the main part to its styles, footnotes, running text and
 * pictures. Package then registers the strings and one MediaReader for each picture with libzip,
 * which fetches their bytes only when the archive is closed. Strings, document and media store
 * must therefore outlive that close. The first failure stops the work, and its error is what the
 * caller gets.
 */
#include "export/docx/format/package.h"

#include <fmt/format.h>
#include <unistd.h>
#include <zip.h>

#include <memory>
#include <set>

#include "export/docx/format/xml.h"

namespace lumora::docx {
namespace {

constexpr std::string_view relation_types =
    "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";
constexpr std::string_view part_types = "application/vnd.openxmlformats-officedocument.wordprocessingml.";

void write_fonts(XmlWriter& xml, const std::string& font) {
    xml.open("w:rFonts");
    for (const char* slot : {"w:ascii", "w:hAnsi", "w:eastAsia", "w:cs"}) xml.attribute(slot, font);
    xml.close();
}

std::string styles_xml(const std::string& font) {
    XmlWriter xml;
    xml.open("w:styles").attribute("xmlns:w", word_namespace);
    xml.open("w:docDefaults").open("w:rPrDefault").open("w:rPr");
    write_fonts(xml, font);
    // The language goes into the defaults, so runs need not repeat it; it only steers things like
    // spelling, not the look.
    xml.open("w:lang").attribute("w:val", "vi-VN").attribute("w:eastAsia", "en-US").close();
    xml.close().close();
    xml.open("w:pPrDefault").open("w:pPr").flag("w:widowControl").close().close().close();

    xml.open("w:style")
        .attribute("w:type", "paragraph")
        .attribute("w:default", 1)
        .attribute("w:styleId", "Normal");
    xml.value("w:name", "Normal").flag("w:qFormat").open("w:rPr");
    write_fonts(xml, font);
    xml.close().close();

    // Direct formatting gives headings their look; the styles make them known as such.
    for (int level = 1; level <= heading_styles; ++level) {
        xml.open("w:style").attribute("w:type", "paragraph");
        xml.attribute("w:styleId", fmt::format("Heading{}", level));
        xml.value("w:name", fmt::format("heading {}", level)).value("w:basedOn", "Normal");
        xml.value("w:next", "Normal").value("w:uiPriority", 9).flag("w:qFormat");
        // Outline levels count from 0 and style names from 1: Heading1 has level 0, Heading3 level
        // 2.
        xml.open("w:pPr").flag("w:keepNext").value("w:outlineLvl", level - 1).close().close();
    }

    xml.open("w:style").attribute("w:type", "table").attribute("w:styleId", "TableGrid");
    xml.value("w:name", "Table Grid").open("w:tblPr").open("w:tblBorders");
    for (const char* side : {"w:top", "w:left", "w:bottom", "w:right", "w:insideH", "w:insideV"})
        xml.open(side)
            .attribute("w:val", "single")
            .attribute("w:sz", 4)
            .attribute("w:space", 0)
            .attribute("w:color", "auto")
            .close();
    xml.close().close().close().close();
    return xml.take();
}

std::string settings_xml(const Document& document) {
    XmlWriter xml;
    xml.open("w:settings").attribute("xmlns:w", word_namespace).value("w:defaultTabStop", 720);
    if (!document.notes.empty()) {
        xml.open("w:footnotePr");
        // Footnotes listed in the settings are the special ones, such as the separator line, and
        // not notes of the text. They are named only if the package has a footnotes part to hold
        // them.
        for (const int rule : {0, 1}) xml.open("w:footnote").attribute("w:id", rule).close();
        xml.close();
    }
    // Without this a word processor lays the text out by the rules of 2007.
    xml.open("w:compat").open("w:compatSetting").attribute("w:name", "compatibilityMode");
    xml.attribute("w:uri", "http://schemas.microsoft.com/office/word").attribute("w:val", 15).close();
    xml.close().close();
    return xml.take();
}

// All kinds stand before all instances.
std::string numbering_xml(const Document& document) {
    XmlWriter xml;
    xml.open("w:numbering").attribute("xmlns:w", word_namespace);
    for (const ListKind& kind : document.list_kinds) {
        xml.open("w:abstractNum").attribute("w:abstractNumId", kind.id);
        xml.value("w:multiLevelType", "multilevel");
        for (std::size_t i = 0; i < kind.levels.size(); ++i) {
            const ListLevel& level = kind.levels[i];
            // The position in the vector is the level, so the order of ListKind::levels matters:
            // the second entry becomes level 1.
            xml.open("w:lvl").attribute("w:ilvl", static_cast<std::int64_t>(i));
            xml.value("w:start", level.start).value("w:numFmt", level.format).value("w:lvlText", level.text);
            xml.value("w:lvlJc", "left").open("w:pPr").open("w:ind");
            xml.attribute("w:left", level.left).attribute("w:hanging", level.hanging).close().close().close();
        }
        xml.close();
    }
    for (const ListInstance& list : document.lists) {
        xml.open("w:num").attribute("w:numId", list.num_id).value("w:abstractNumId", list.kind);
        // An instance borrows the looks of its kind and restarts a single level. With level 1 and
        // start 3, the second level begins at 3 while the others keep the start of their kind.
        xml.open("w:lvlOverride")
            .attribute("w:ilvl", list.level)
            .value("w:startOverride", list.start)
            .close();
        xml.close();
    }
    xml.close();
    return xml.take();
}

// The path is relative to word/, as the relations of the main part need it; write_package puts
// "word/" before the same name for the archive. Both must come from here, or a relation would
// point to nothing. Index 0 with "png" gives media/image1.png.
std::string media_name(const Document& document, std::size_t index) {
    return fmt::format("media/image{}.{}", index + 1, document.media.items()[index].extension);
}

std::string content_types_xml(const Document& document) {
    XmlWriter xml;
    xml.open("Types").attribute("xmlns", "http://schemas.openxmlformats.org/package/2006/content-types");
    const auto add_default = [&](std::string_view extension, std::string_view type) {
        xml.open("Default").attribute("Extension", extension).attribute("ContentType", type).close();
    };
    add_default("rels", "application/vnd.openxmlformats-package.relationships+xml");
    add_default("xml", "application/xml");
    // A set, since an extension may be declared only once however many pictures share it. The
    // extension doubles as the subtype of the media type, which is why it has to be "jpeg" and not
    // "jpg".
    std::set<std::string> extensions;
    for (const auto& item : document.media.items()) extensions.insert(item.extension);
    for (const std::string& extension : extensions) add_default(extension, "image/" + extension);
    std::vector<std::pair<std::string, std::string>> parts = {{"document", "document.main+xml"},
                                                              {"styles", "styles+xml"},
                                                              {"numbering", "numbering+xml"},
                                                              {"settings", "settings+xml"}};
    if (!document.notes.empty()) parts.emplace_back("footnotes", "footnotes+xml");
    for (const RunningPart& part : running_parts(document))
        parts.emplace_back(part.name, fmt::format("{}+xml", part.kind));
    // These parts need an entry of their own, because the default for "xml" says only that they
    // are XML. The names here must match those that write_package gives the parts in the archive,
    // apart from the leading slash.
    for (const auto& [name, type] : parts)
        xml.open("Override")
            .attribute("PartName", fmt::format("/word/{}.xml", name))
            .attribute("ContentType", fmt::format("{}{}", part_types, type))
            .close();
    xml.close();
    return xml.take();
}

// Collects the relations of one part as XML. The constructor opens the root element and take()
// closes it, so take() comes once, after the last add(). Ids must differ within one collection.
class Relations {
  public:
    Relations() {
        xml_.open("Relationships")
            .attribute("xmlns", "http://schemas.openxmlformats.org/package/2006/relationships");
    }
    void add(std::string_view id, std::string_view type, std::string_view target) {
        xml_.open("Relationship")
            .attribute("Id", id)
            .attribute("Type", fmt::format("{}{}", relation_types, type));
        xml_.attribute("Target", target).close();
    }
    std::string take() { return xml_.close().take(); }

  private:
    XmlWriter xml_;
};

// Reads one picture out of the media store while the package is packed.
struct MediaReader {
    int descriptor;
    std::uint64_t offset;
    std::uint64_t size;
    std::uint64_t position = 0;

    // The callback through which libzip asks for the data. It sends the commands in its own order:
    // open, reads until one gives 0, close, and at last free, after which the reader is gone.
    static zip_int64_t serve(void* self, void* data, zip_uint64_t length, zip_source_cmd_t command) {
        auto& reader = *static_cast<MediaReader*>(self);
        switch (command) {
            case ZIP_SOURCE_OPEN:
                // Begins at the front again, so that the source can be opened more than once.
                reader.position = 0;
                return 0;
            case ZIP_SOURCE_READ: {
                // Never reads past this picture into the next one in the shared file. For 10000
                // bytes and a buffer of 8192, the reads give 8192, then 1808, then 0, which libzip
                // takes as the end.
                const std::uint64_t wanted = std::min<std::uint64_t>(length, reader.size - reader.position);
                // pread takes its own offset and leaves the position of the file alone, so the
                // readers can share one descriptor with the stream that the store appends to. A
                // failure gives -1, which is also how libzip expects to hear of it.
                const ssize_t got = pread(reader.descriptor, data, wanted,
                                          static_cast<off_t>(reader.offset + reader.position));
                if (got > 0) reader.position += static_cast<std::uint64_t>(got);
                return got;
            }
            case ZIP_SOURCE_CLOSE:
                return 0;
            case ZIP_SOURCE_STAT: {
                auto* status = static_cast<zip_stat_t*>(data);
                zip_stat_init(status);
                status->size = reader.size;
                // Only the size is known beforehand; the flag tells libzip to disregard the other
                // fields. The size of the structure is the answer that it expects.
                status->valid = ZIP_STAT_SIZE;
                return sizeof *status;
            }
            case ZIP_SOURCE_ERROR:
                return zip_error_to_data(&no_details(), data, length);
            case ZIP_SOURCE_FREE:
                // Matches the new in add_stored: from the making of the source on, the reader
                // belongs to libzip.
                delete &reader;
                return 0;
            case ZIP_SOURCE_SUPPORTS:
                // The list has to name the commands handled above, and -1 ends it. Seeking is not
                // among them, so libzip reads the picture from front to back.
                return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE,
                                                      ZIP_SOURCE_STAT, ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, -1);
            default:
                return -1;
        }
    }

    // A general read error for libzip to pick up after a failed read; errno is not passed on.
    static zip_error_t& no_details() {
        static thread_local zip_error_t error{ZIP_ER_READ, 0, nullptr};
        return error;
    }
};

// Owns the archive while it is filled. Nothing reaches the path before close(); an archive dropped
// without it is discarded by the deleter.
class Package {
  public:
    explicit Package(const std::filesystem::path& path) {
        int code = 0;
        zip_.reset(zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code));
        // With no archive there is nothing to ask for the error later, so it is kept here for
        // error().
        if (!zip_) zip_error_init_with_code(&open_error_, code);
    }

    // `text` must live until close(): packing happens there.
    bool add(const char* name, const std::string& text) {
        // The last argument, 0, tells libzip not to free the text, which stays with the caller.
        return zip_ && add(name, zip_source_buffer(zip_.get(), text.data(), text.size(), 0));
    }

    bool add_stored(const std::string& name, MediaReader reader) {
        auto* owned = new MediaReader(reader);
        zip_source_t* source = zip_ ? zip_source_function(zip_.get(), &MediaReader::serve, owned) : nullptr;
        // Without a source nobody else would free the reader. Once there is one, freeing the
        // source deletes the reader too, so it must not be deleted here as well.
        if (!source) delete owned;
        if (!add(name.c_str(), source)) return false;
        // Pictures are compressed already.
        const zip_int64_t index = zip_name_locate(zip_.get(), name.c_str(), 0);
        return zip_set_file_compression(zip_.get(), static_cast<zip_uint64_t>(index), ZIP_CM_STORE, 0) == 0;
    }

    bool close() {
        // A successful zip_close frees the archive, so the pointer is let go, or the deleter would
        // free it again. After a failure the archive still exists: error() reads from it and the
        // deleter discards it.
        if (!zip_ || zip_close(zip_.get()) != 0) return false;
        (void)zip_.release();
        return true;
    }

    Error error() {
        zip_error_t* error = zip_ ? zip_get_error(zip_.get()) : &open_error_;
        // A system error carries an errno, such as that of a full disk; the others have only
        // libzip's own text.
        if (zip_error_system_type(error) == ZIP_ET_SYS) return system_error(zip_error_code_system(error));
        return Error(zip_error_strerror(error));
    }

  private:
    bool add(const char* name, zip_source_t* source) {
        if (!source) return false;
        // On success the archive takes over the source; on failure it remains ours and has to be
        // freed. A name that is already in the archive counts as a failure.
        if (zip_file_add(zip_.get(), name, source, ZIP_FL_ENC_UTF_8) >= 0) return true;
        zip_source_free(source);
        return false;
    }

    std::unique_ptr<zip_t, decltype(&zip_discard)> zip_{nullptr, &zip_discard};
    zip_error_t open_error_{};
};

}  // namespace

Result<> write_package(const Document& document, const std::filesystem::path& path) {
    Relations package_relations;
    package_relations.add("document", "officeDocument", "word/document.xml");
    Relations relations;
    for (const char* part : {"styles", "numbering", "settings"})
        relations.add(part, part, fmt::format("{}.xml", part));
    if (!document.notes.empty()) relations.add("footnotes", "footnotes", "footnotes.xml");
    const std::vector<RunningPart> running = running_parts(document);
    for (const RunningPart& part : running)
        relations.add(part.name, part.kind, fmt::format("{}.xml", part.name));
    const auto& media = document.media.items();
    // The ids count from 0 and the files from 1: media0 leads to media/image1.png.
    for (std::size_t i = 0; i < media.size(); ++i)
        relations.add(fmt::format("media{}", i), "image", media_name(document, i));

    // take() ends the relations, so all of them must have been added by now. The list is complete
    // before the first text is handed to the package, as growing it later could move the strings
    // that libzip points to. Declared before the package, it also outlives it.
    std::vector<std::pair<std::string, std::string>> parts = {
        {"[Content_Types].xml", content_types_xml(document)},
        {"_rels/.rels", package_relations.take()},
        {"word/document.xml", document_xml(document)},
        {"word/_rels/document.xml.rels", relations.take()},
        {"word/styles.xml", styles_xml(document.font)},
        {"word/numbering.xml", numbering_xml(document)},
        {"word/settings.xml", settings_xml(document)},
    };
    if (!document.notes.empty()) parts.emplace_back("word/footnotes.xml", notes_xml(document));
    for (const RunningPart& part : running)
        parts.emplace_back(fmt::format("word/{}.xml", part.name), running_xml(part));
    Package package(path);
    bool good = true;
    // After a failure the rest is skipped, which keeps the first error in place for the end.
    for (const auto& [name, text] : parts) good = good && package.add(name.c_str(), text);
    for (std::size_t i = 0; i < media.size(); ++i)
        good = good && package.add_stored("word/" + media_name(document, i),
                                          {document.media.descriptor(), media[i].offset, media[i].size});
    // When a part could not be added, close() is not called and the file at the path is left as it
    // was.
    if (good && package.close()) return {};
    return std::unexpected(package.error());
}

}  // namespace lumora::docx
