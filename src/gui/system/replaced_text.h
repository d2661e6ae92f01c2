#pragma once

class QObject;

namespace lumora::gui {

// Input methods look at the letters before the cursor, to go on with a word that was begun there. Of a
// selection they see those that typing is about to replace: "Tieengs" typed over "Bánh" became no
// "Tiếng", since "nhTieengs" is no word. From now on all fields of the program answer them as if what is
// selected were gone already.
void hide_selections_from_input_methods(QObject& application);

}  // namespace lumora::gui
