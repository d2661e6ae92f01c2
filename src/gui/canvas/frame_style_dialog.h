#pragma once

namespace lumora::gui {

class PageCanvas;

// Widths and colours of the frames on the page. The page changes at once, and can be used meanwhile.
void open_frame_style_dialog(PageCanvas& canvas);

}  // namespace lumora::gui
