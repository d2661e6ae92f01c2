#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/result.h"
#include "base/text_turn.h"

// A word-processor document as plain values. Lengths are twips (1/20 point), font sizes
// half-points, border sizes eighths of a point, picture sizes EMU (635 a twip).
// package.h turns it into a file and knows the order in which the format wants things.
namespace lumora::docx {

enum class Align { Left, Center, Right, Justified };

struct RunStyle {
    enum class Raise { None, Superscript, Subscript };
    std::uint32_t size = 24;
    std::int32_t spacing = 0;  // more room between letters
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool white = false;  // on dark ground
    Raise raise = Raise::None;
    bool operator==(const RunStyle&) const = default;
};

struct LineBreak {};
struct ColumnBreak {};  // to the top of the next column
struct TabCharacter {};
struct NoteReference {  // to one of Document::notes
    std::size_t note = 0;
};
struct PageNumber {};  // of the page that it stands on
struct Picture {
    // Behind the text, and without any room of its own: how far it begins right of the column and
    // below the top of its paragraph, or from the corner of the paper.
    struct Behind {
        std::int64_t x = 0;
        std::int64_t y = 0;
        bool on_paper = false;
    };
    std::size_t media = 0;  // what MediaStore::add gave
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::optional<Behind> behind;  // none: stands in the text like a letter
};

struct Run {
    RunStyle style;
    std::variant<std::string, LineBreak, ColumnBreak, TabCharacter, PageNumber, Picture, NoteReference>
        content;
};

struct Section {
    enum class Start { Default, NextPage, Continuous };
    std::uint32_t width = 11906;
    std::uint32_t height = 16838;
    std::int32_t top = 1134, left = 1701, bottom = 1134, right = 850;
    std::uint32_t header = 567, footer = 567;
    std::uint32_t columns = 1;
    std::uint32_t column_spacing = 425;
    std::size_t part = 0;  // a new one counts its pages from 1 again
    Start start = Start::Default;
    bool has_running_text = true;
};

struct TabStop {
    enum class Kind { Left, Right, Number, Center };
    enum class Leader { None, Dots, Line };
    Kind kind = Kind::Left;
    std::int32_t position = 0;
    Leader leader = Leader::None;
};

struct Indent {
    std::int32_t left = 0;
    std::int32_t first_line = 0;  // negative: hanging
    std::int32_t right = 0;
};

struct Spacing {
    std::int32_t before = 0;
    std::int32_t after = 0;
    std::int32_t line = 240;  // 240ths of a line, or twips when exact
    bool exact = false;
};

struct ListPlace {
    std::uint32_t num_id = 0;
    std::uint32_t level = 0;
};

struct Border {
    std::string style = "nil";  // "single", "dashed", "dotted"
    std::uint32_t size = 0;
    std::string color = "auto";
};

struct Paragraph {
    Align align = Align::Left;
    std::optional<RunStyle> mark;  // of the paragraph mark, which also styles a list number
    bool page_break_before = false;
    bool keep_with_next = false;
    std::optional<ListPlace> list;
    std::optional<Border> rule_above;
    std::vector<TabStop> tabs;
    std::optional<Spacing> spacing;
    std::optional<Indent> indent;
    std::optional<std::uint32_t> outline_level;
    std::vector<Run> runs;
    std::optional<Section> section;  // the paragraph ends a section of this kind
};

struct Sides {
    std::optional<Border> top, left, bottom, right;
};

struct Cell {
    enum class Merge { None, Restart, Continue };
    std::uint32_t width = 0;
    std::uint32_t span = 1;
    Merge merge = Merge::None;
    Sides borders;
    std::string fill;  // six hexadecimal digits; empty: none
    bool center_vertically = false;
    TextTurn turn = TextTurn::None;
    std::vector<Paragraph> paragraphs;  // an empty list becomes one empty paragraph
};

struct Row {
    bool header = false;  // repeats on every page
    bool can_split = true;
    bool crosses_pages = false;  // on paper
    bool begins_page = false;    // on paper, although the page before had room for a line or two
    std::uint32_t height = 0;    // at least; 0: as high as the text
    std::vector<Cell> cells;
};

struct Table {
    std::uint32_t width = 0;
    Align align = Align::Left;
    std::vector<std::uint32_t> grid;
    bool grid_style = false;                 // the style "Table Grid": thin rules everywhere
    std::optional<Border> borders;           // all six, inside ones included
    std::array<std::uint32_t, 4> margins{};  // of the cells: top, left, bottom, right
    std::vector<Row> rows;
};

// Drawn around text that may hold tables.
struct Frame {
    std::uint32_t width = 0;
    std::uint32_t padding = 0;  // beside the text
    std::vector<std::variant<Paragraph, Table>> body;
};

struct ListLevel {
    std::uint32_t start = 1;
    std::string format = "decimal";  // "bullet", "upperRoman", "lowerLetter"
    std::string text;                // "%1." shows the number of the first level
    std::int32_t left = 720;
    std::int32_t hanging = 360;
};

struct ListKind {
    std::uint32_t id = 0;
    std::vector<ListLevel> levels;
};

struct ListInstance {
    std::uint32_t num_id = 0;
    std::uint32_t kind = 0;
    std::uint32_t level = 0;  // this level begins at `start`
    std::uint32_t start = 1;
};

// Keeps encoded pictures in an unnamed temporary file, so that a long document with a
// picture a page does not fill the memory.
class MediaStore {
  public:
    struct Item {
        std::uint64_t offset = 0;
        std::uint64_t size = 0;
        std::string extension;
    };

    MediaStore();
    MediaStore(MediaStore&&) noexcept;
    MediaStore& operator=(MediaStore&&) noexcept;
    ~MediaStore();

    // `extension` is "png" or "jpeg". Gives the number for Picture::media.
    [[nodiscard]] Result<std::size_t> add(std::string_view bytes, std::string extension);
    [[nodiscard]] const std::vector<Item>& items() const { return items_; }
    [[nodiscard]] int descriptor() const;

  private:
    struct Spill;
    std::unique_ptr<Spill> spill_;
    std::vector<Item> items_;
};

// What stands in the margin of every page. A tab stop at 0 stands for the right margin, or the middle.
struct RunningText {
    std::vector<Paragraph> header, footer;
    std::uint32_t header_distance = 0, footer_distance = 0;  // from the edge of the paper
    bool on_first_page = true;
    std::uint32_t first_number = 1;  // that the first page counts as
};

// A footnote. Those whose marks are their numbers are counted by the word processor.
struct Note {
    std::string mark;
    bool counted = true;
    Paragraph text;
};

using Body = std::vector<std::variant<Paragraph, Table, Frame>>;

struct Document {
    std::string font = "Times New Roman";
    Body body;
    Section section;  // of what follows the last section end in the body
    std::vector<ListKind> list_kinds;
    std::vector<ListInstance> lists;
    MediaStore media;
    std::vector<Note> notes;
    RunningText running;
};

}  // namespace lumora::docx
