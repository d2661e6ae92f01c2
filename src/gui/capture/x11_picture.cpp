#include "gui/capture/x11_picture.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>
#include <xcb/shm.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

constexpr std::size_t strip_bytes = 1 << 20;
constexpr std::size_t large_page = 2 << 20;

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
template <typename T>
using Reply = std::unique_ptr<T, FreeReply>;

// Memory that the server can write to.
class SharedStrip {
  public:
    explicit SharedStrip(xcb_connection_t* connection) : connection_(connection) {
        const int descriptor = memfd_create("screen", MFD_CLOEXEC);
        if (descriptor < 0) return;
        void* memory = ftruncate(descriptor, strip_bytes) == 0
                           ? mmap(nullptr, strip_bytes, PROT_READ, MAP_SHARED, descriptor, 0)
                           : MAP_FAILED;
        if (memory == MAP_FAILED) {
            close(descriptor);
            return;
        }
        bytes_ = static_cast<const uchar*>(memory);
        segment_ = xcb_generate_id(connection);
        // Sending it closes the descriptor.
        const Reply<xcb_generic_error_t> refused(
            xcb_request_check(connection, xcb_shm_attach_fd_checked(connection, segment_, descriptor, 0)));
        is_attached_ = !refused;
    }
    SharedStrip(const SharedStrip&) = delete;
    SharedStrip& operator=(const SharedStrip&) = delete;
    ~SharedStrip() {
        if (is_attached_) xcb_shm_detach(connection_, segment_);
        if (bytes_) munmap(const_cast<uchar*>(bytes_), strip_bytes);
    }

    [[nodiscard]] bool is_attached() const { return is_attached_; }

    // Rows of the desktop; false when the server has none.
    [[nodiscard]] bool read(xcb_window_t root, int width, int first, int count, uchar* to) const {
        const auto cookie = xcb_shm_get_image(
            connection_, root, 0, static_cast<std::int16_t>(first), static_cast<std::uint16_t>(width),
            static_cast<std::uint16_t>(count), ~0u, XCB_IMAGE_FORMAT_Z_PIXMAP, segment_, 0);
        const Reply<xcb_shm_get_image_reply_t> reply(xcb_shm_get_image_reply(connection_, cookie, nullptr));
        if (!reply) return false;
        std::copy_n(bytes_, static_cast<std::size_t>(width) * 4 * static_cast<std::size_t>(count), to);
        return true;
    }

  private:
    xcb_connection_t* connection_;
    xcb_shm_seg_t segment_ = 0;
    const uchar* bytes_ = nullptr;
    bool is_attached_ = false;
};

// Its memory comes in large pages: in small ones, fetching it can take longer than all the rest.
QImage make_picture(int width, int height) {
    const std::size_t stride = static_cast<std::size_t>(width) * 4;
    const std::size_t size =
        (stride * static_cast<std::size_t>(height) + large_page - 1) / large_page * large_page;
    void* memory = std::aligned_alloc(large_page, size);
    if (!memory) return {};
    (void)madvise(memory, size, MADV_HUGEPAGE);
    return {static_cast<uchar*>(memory), width,     height, static_cast<qsizetype>(stride),
            QImage::Format_RGB32,        std::free, memory};
}

}  // namespace

QImage share_desktop_picture() {
    xcb_connection_t* connection = x11_connection();
    if (!connection) return {};
    const xcb_setup_t* setup = xcb_get_setup(connection);
    const xcb_screen_t* screen = xcb_setup_roots_iterator(setup).data;
    const xcb_query_extension_reply_t* sharing = xcb_get_extension_data(connection, &xcb_shm_id);
    if (!sharing || !sharing->present || screen->root_depth != 24 ||
        setup->image_byte_order != XCB_IMAGE_ORDER_LSB_FIRST)
        return {};

    // Not from the setup: the desktop may have grown since.
    const Reply<xcb_get_geometry_reply_t> root(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, screen->root), nullptr));
    const SharedStrip strip(connection);
    if (!root || !strip.is_attached()) return {};
    const int width = root->width, height = root->height;
    const int most_rows = static_cast<int>(strip_bytes) / (width * 4);
    QImage picture = make_picture(width, height);
    bool is_read = !picture.isNull() && most_rows > 0;
    xcb_grab_server(connection);  // the desktop stands still meanwhile
    for (int y = 0; y < height && is_read; y += most_rows)
        is_read = strip.read(screen->root, width, y, std::min(most_rows, height - y), picture.scanLine(y));
    xcb_ungrab_server(connection);
    xcb_flush(connection);
    return is_read ? picture : QImage();
}

}  // namespace lumora::gui
