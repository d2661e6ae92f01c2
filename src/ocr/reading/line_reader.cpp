/*
 * Turns a line of the page into letters with the help of a neural network. The line is scaled to a
 * fixed height, and the network gives for each place along it the chances of all letters and of
 * none. From these, `read` takes the likeliest letters, while `fit` measures how well given texts
 * agree with the same ink. Class 0 means no letter, and class k stands for the letter at k - 1, in
 * the list of letters and in the list of their bases.
 */
#include "ocr/reading/line_reader.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <opencv2/imgproc.hpp>

#include "base/text.h"
#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

constexpr int model_height = 48;
constexpr int place_width = 4;  // pixels of the model's picture for each of its answers
constexpr int width_step = 8;
constexpr float least_chance = 1e-6f;  // of another form of a letter
constexpr float sure_gap = 0.9f;       // chance that no letter stands at a place

constexpr float least_seen = 1e-4f;  // chance of a letter that something hides

// Pixels of the model's picture for one of the page. The line must have a height above 0.
double scale_of(PixelRect line) {
    return static_cast<double>(model_height) / line.height;
}

// Where the model wavers between two letters, each can be less likely than none: "TT-VPCP" becomes
// "TT-PCP". The letter beside such a place gets as unsure as it is, so that the line is read again.
void doubt_beside(double x, float chance, std::vector<Letter>& letters) {
    const auto away = [x](const Letter& letter) { return std::abs(letter.x - x); };
    const auto nearest = std::ranges::min_element(letters, {}, away);
    if (nearest != letters.end()) nearest->confidence = std::min(nearest->confidence, chance);
}

// The line in the height that the model wants, with white behind its end.
std::vector<float> model_picture(const GrayImage& page, PixelRect line, int paper, int inked, int width) {
    std::vector<float> pixels(static_cast<std::size_t>(width) * model_height, 255.0f);
    const cv::Mat whole = preprocess::mat_view(page);
    const cv::Rect wanted(line.x, line.y, line.width, line.height);
    // A line may reach over the border of the page. The missing part is filled with the paper's
    // colour.
    const cv::Rect inside = wanted & cv::Rect({}, whole.size());
    cv::Mat picture = whole(inside), small;
    // Isolated, because OpenCV would otherwise fill the border from the page around the cut-out,
    // not with `paper`.
    if (inside != wanted)
        cv::copyMakeBorder(picture, picture, inside.y - wanted.y, wanted.br().y - inside.br().y,
                           inside.x - wanted.x, wanted.br().x - inside.br().x,
                           cv::BORDER_CONSTANT | cv::BORDER_ISOLATED, cv::Scalar(paper));
    cv::resize(picture, small, {inked, model_height}, 0, 0, cv::INTER_AREA);
    // Copied row by row, since the rows of the result can be longer than the inked part.
    for (int y = 0; y < model_height; ++y)
        std::copy_n(small.ptr(y), inked, pixels.begin() + static_cast<std::ptrdiff_t>(y) * width);
    return pixels;
}

}  // namespace

std::string text_of(std::span<const Letter> letters) {
    std::string text;
    for (const Letter& letter : letters) append_utf8(text, letter.character);
    return text;
}

// The reader is made at the first call and then shared. The lock keeps two threads from making it
// at once. If making it fails, it stays empty and the next call tries again.
Result<std::shared_ptr<const LineReader>> LineReader::shared() {
    static std::mutex lock;
    static std::shared_ptr<const LineReader> reader;
    const std::lock_guard guard(lock);
    if (!reader) {
        OnnxSession session = TRY(create_onnx_session(TRY(get_onnx_environment()), "line-reader", 1));
        std::u32string letters = to_utf32(session.property("letters"));
        // The letters without their marks, in the same order, so that forms of one letter can be
        // told by comparing bases.
        std::u32string bases;
        for (const char32_t letter : letters)
            bases += to_utf32(without_marks(to_utf8(std::u32string_view(&letter, 1)))).front();
        reader.reset(new LineReader(std::move(session), std::move(letters), std::move(bases)));
    }
    return reader;
}

Result<std::vector<float>> LineReader::chances(const GrayImage& page, PixelRect line, int paper) const {
    const int inked = std::max(width_step, static_cast<int>(std::lround(line.width * scale_of(line))));
    // Rounds up to a full step. A line of 200 by 32 has the scale 1.5, gives 300 inked pixels and
    // a picture 304 wide.
    const int width = (inked + width_step - 1) / width_step * width_step;
    const std::vector<float> pixels = model_picture(page, line, paper, inked, width);
    const NamedInput input{"image", {1, 1, model_height, width}, pixels};
    const char* const output = "chances";
    std::vector<FloatTensor> result = TRY(session_.run({&input, 1}, {&output, 1}));
    // The values are read as rows of one chance for each class, so their number must divide
    // evenly.
    if (result.front().values.size() % (letters_.size() + 1) != 0)
        return fail("Mô hình đọc chữ trả về dữ liệu sai cỡ");
    return std::move(result.front().values);
}

Result<std::vector<Letter>> LineReader::read(const GrayImage& page, PixelRect line, int paper) const {
    return to_letters(TRY(chances(page, line, paper)), scale_of(line));
}

Result<std::vector<Fit>> LineReader::fit(const GrayImage& page, PixelRect line, int paper,
                                         std::span<const std::u32string> texts) const {
    // The model runs once, however many texts are compared.
    const std::vector<float> seen = TRY(chances(page, line, paper));
    std::vector<Fit> fits;
    for (const std::u32string& text : texts) fits.push_back(fit(seen, scale_of(line), text));
    return fits;
}

// Finds the likeliest way to spread the text over the places, by the sum of log chances. The text
// needs at least one letter. One with too few places for its letters ends at minus infinity.
Fit LineReader::fit(std::span<const float> chances, double scale, std::u32string_view text) const {
    // Between any two letters the model may see none, and must where both are the same.
    std::vector<std::size_t> states{0};
    // "ab" becomes none, a, none, b, none, so state s belongs to the letter s / 2. A character
    // that the model does not know gives npos + 1, which is 0, and counts as none.
    for (const char32_t letter : text) states.insert(states.end(), {letters_.find(letter) + 1, 0});
    const std::size_t classes = letters_.size() + 1, places = chances.size() / classes;
    // Only the first state is open before the first place, so a path begins with none or with the
    // first letter.
    std::vector<double> now(states.size(), -HUGE_VAL), next(states.size());
    std::vector<std::uint8_t> steps(places * states.size());  // how many states on since the last place
    now[0] = 0;
    for (std::size_t place = 0; place < places; ++place) {
        for (std::size_t s = 0; s < states.size(); ++s) {
            // A letter may follow another directly, two states on, unless both are the same: "ll"
            // has to pass through the none between them, or it would be one letter.
            const std::size_t most = states[s] != 0 && s > 1 && states[s] != states[s - 2] ? 2
                                     : s > 0                                               ? 1
                                                                                           : 0;
            std::size_t best = 0;
            for (std::size_t step = 1; step <= most; ++step)
                if (now[s - step] > now[s - best]) best = step;
            steps[place * states.size() + s] = static_cast<std::uint8_t>(best);
            // The floor lets a hidden letter cost a lot, about -9.2 a place, without ruling the
            // text out.
            next[s] = now[s - best] + std::log(std::max(chances[place * classes + states[s]], least_seen));
        }
        std::swap(now, next);
    }
    std::size_t state = states.size() - 1;
    // A text may end in its last letter or in the none behind it.
    if (now[state - 1] > now[state]) --state;
    Fit result{std::vector<Letter>(text.size()), now[state]};
    for (std::size_t i = 0; i < text.size(); ++i) result.letters[i].character = text[i];
    // Walks the best path back. Each letter gets its place and confidence from where its chance
    // was highest.
    for (std::size_t place = places; place-- > 0;) {
        const float chance = chances[place * classes + states[state]];
        if (states[state] != 0) {
            Letter& letter = result.letters[state / 2];
            if (chance >= letter.confidence) {
                letter.confidence = chance;
                // Place 10 at scale 1.5 gives 10.5 * 4 / 1.5 = 28 pixels from the start of the
                // line.
                letter.x = static_cast<float>((static_cast<double>(place) + 0.5) * place_width / scale);
            }
        }
        state -= steps[place * states.size() + state];
    }
    return result;
}

std::vector<Letter> LineReader::to_letters(std::span<const float> chances, double scale) const {
    const std::size_t classes = letters_.size() + 1;
    // The same class at neighbouring places is one letter; class 0 parts letters.
    std::vector<Letter> letters;
    const auto row_at = [&](std::size_t place) { return chances.data() + place * classes; };
    std::vector<std::size_t> likeliest(chances.size() / classes);
    for (std::size_t place = 0; place < likeliest.size(); ++place) {
        const float* row = row_at(place);
        likeliest[place] = static_cast<std::size_t>(std::max_element(row, row + classes) - row);
    }
    const auto middle = [&](double place) { return (place + 0.5) * place_width / scale; };
    // `last` is the class at the place before, and `start` is where the current letter begins.
    std::size_t last = 0, start = 0;
    for (std::size_t place = 0; place < likeliest.size(); ++place) {
        const float* row = row_at(place);
        const std::size_t best = likeliest[place];
        if (best != 0) {
            // Two marks on one letter, or both its cases, follow each other without a blank.
            const bool other_form = last != 0 && best != last && bases_[best - 1] == bases_[last - 1];
            // No letter is seen at so many places: two thin ones touch, as in "ll" and "11".
            const char32_t character = letters_[best - 1];
            // A run is split at its fourth place, and the new letter begins one place earlier. So
            // 4 places give two letters and 6 give three. Signs such as long dashes are not split.
            const bool second =
                best == last && place == start + 3 && (is_alphabetic(character) || is_ascii_digit(character));
            if ((best != last && !other_form) || second) {
                letters.push_back({character});
                start = second ? place - 1 : place;
            }
            // There is one by now: behind a none, any letter has just been added above.
            Letter& letter = letters.back();
            letter.x = static_cast<float>(middle(static_cast<double>(start + place) / 2));
            // The surest place decides the character, so its other forms are collected anew from
            // the same place.
            if (row[best] > letter.confidence) {
                letter.character = letters_[best - 1];
                letter.confidence = row[best];
                letter.forms.clear();
                // Keeps other marks on the same base in the same case, such as "ô" and "ơ" for
                // "o".
                for (std::size_t k = 1; k < classes; ++k)
                    if (k != best && bases_[k - 1] == bases_[best - 1] && row[k] > least_chance &&
                        is_uppercase(letters_[k - 1]) == is_uppercase(letters_[best - 1]))
                        letter.forms.push_back({letters_[k - 1], row[k]});
            }
        }
        last = best;
    }
    const std::size_t blank = letters_.find(U' ') + 1;
    // Runs after all letters are placed, because the nearest one may lie to the right.
    for (std::size_t place = 1; place + 1 < likeliest.size(); ++place) {
        const float* row = row_at(place);
        const bool alone = !likeliest[place - 1] && !likeliest[place] && !likeliest[place + 1];
        // A space is as good as no letter here. With 0.5 for none and 0.3 and 0.2 for two letters,
        // the nearest letter gets a confidence of 0.5 at most.
        const float none = row[0] + row[blank];
        if (alone && none < sure_gap) doubt_beside(middle(static_cast<double>(place)), none, letters);
    }
    return letters;
}

}  // namespace lumora::ocr
