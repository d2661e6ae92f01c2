#include "gui/capture/x11_picture.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>
#include <xcb/shm.h>

#include <cstdlib>
#include <memory>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

// Memory that the server can write to. It is given back with the picture.
struct SharedPixels {
    explicit SharedPixels(std::size_t size) : size(size), descriptor(memfd_create("screen", MFD_CLOEXEC)) {
        if (descriptor < 0 || ftruncate(descriptor, static_cast<off_t>(size)) != 0) return;
        void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
        if (memory != MAP_FAILED) bytes = static_cast<uchar*>(memory);
    }
    SharedPixels(const SharedPixels&) = delete;
    SharedPixels& operator=(const SharedPixels&) = delete;
    ~SharedPixels() {
        if (bytes) munmap(bytes, size);
        if (descriptor >= 0) close(descriptor);
    }

    std::size_t size;
    int descriptor;
    uchar* bytes = nullptr;
};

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
    const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&std::free)> root(
        xcb_get_geometry_reply(connection, xcb_get_geometry(connection, screen->root), nullptr), &std::free);
    if (!root) return {};
    const int width = root->width, height = root->height, stride = width * 4;
    auto pixels = std::make_unique<SharedPixels>(static_cast<std::size_t>(stride) * height);
    if (!pixels->bytes) return {};

    const xcb_shm_seg_t segment = xcb_generate_id(connection);
    const int for_server = fcntl(pixels->descriptor, F_DUPFD_CLOEXEC, 0);  // sending it closes it
    const std::unique_ptr<xcb_generic_error_t, decltype(&std::free)> refused(
        xcb_request_check(connection, xcb_shm_attach_fd_checked(connection, segment, for_server, 0)),
        &std::free);
    if (refused) return {};
    const std::unique_ptr<xcb_shm_get_image_reply_t, decltype(&std::free)> reply(
        xcb_shm_get_image_reply(connection,
                                xcb_shm_get_image(connection, screen->root, 0, 0, root->width, root->height,
                                                  ~0u, XCB_IMAGE_FORMAT_Z_PIXMAP, segment, 0),
                                nullptr),
        &std::free);
    xcb_shm_detach(connection, segment);
    if (!reply) return {};
    uchar* bytes = pixels->bytes;
    return QImage(
        bytes, width, height, stride, QImage::Format_RGB32,
        [](void* owned) { delete static_cast<SharedPixels*>(owned); }, pixels.release());
}

}  // namespace lumora::gui
