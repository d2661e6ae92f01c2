#pragma once

class QObject;

namespace lumora::gui {

// From now on words typed with an input method come out whole, and once, in all fields of the program.
//
// Input methods look at the letters before the cursor, to go on with a word that was begun there. Of a
// selection they see those that typing is about to replace: "Tieengs" typed over "Bánh" became no
// "Tiếng", since "nhTieengs" is no word. So fields answer as if what is selected were gone already.
//
// A click elsewhere takes over the word that is still being composed. IBus then hands it over once more,
// a moment later, and so to the line that was clicked: that second time is not heard.
void get_words_whole(QObject& application);

}  // namespace lumora::gui
