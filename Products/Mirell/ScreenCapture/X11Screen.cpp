#include "Products/Mirell/ScreenCapture/X11Screen.h"

#include <QGuiApplication>
#include <QSocketNotifier>

#include <xcb/xcb.h>
#include <xcb/xfixes.h>

#include <cstdlib>

namespace {

struct Free {
    void operator()(void* answer) const { std::free(answer); }
};
template<typename T>
std::unique_ptr<T, Free> Own(T* answer)
{
    return std::unique_ptr<T, Free>(answer);
}

class RootDisplay {
public:
    RootDisplay()
        : m_connection(xcb_connect(nullptr, &m_number))
    {
        if (xcb_connection_has_error(m_connection))
            return;
        xcb_screen_iterator_t screen = xcb_setup_roots_iterator(xcb_get_setup(m_connection));
        for (int i = 0; i < m_number; ++i)
            xcb_screen_next(&screen);
        m_root = screen.data->root;
    }
    ~RootDisplay() { xcb_disconnect(m_connection); }
    RootDisplay(const RootDisplay&) = delete;
    RootDisplay& operator=(const RootDisplay&) = delete;

    [[nodiscard]] xcb_connection_t* Get() const { return m_connection; }
    [[nodiscard]] xcb_window_t Root() const { return m_root; }
    [[nodiscard]] bool IsThere() const { return m_root != XCB_NONE; }

    // Numbers of 32 bits; none when the window has no such property.
    [[nodiscard]] std::vector<uint32_t> ReadProperty(xcb_window_t window, std::string_view name) const
    {
        const auto atom = Own(xcb_intern_atom_reply(
            m_connection, xcb_intern_atom(m_connection, 1, static_cast<uint16_t>(name.size()), name.data()), nullptr));
        const auto value
            = Own(atom ? xcb_get_property_reply(m_connection,
                      xcb_get_property(m_connection, 0, window, atom->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, 8), nullptr)
                       : nullptr);
        if (!value || value->format != 32)
            return {};
        const auto* const first = static_cast<const uint32_t*>(xcb_get_property_value(value.get()));
        return {first, first + value->value_len};
    }

    [[nodiscard]] QRect PlaceOf(xcb_window_t window) const
    {
        const auto size = Own(xcb_get_geometry_reply(m_connection, xcb_get_geometry(m_connection, window), nullptr));
        const auto corner = Own(xcb_translate_coordinates_reply(
            m_connection, xcb_translate_coordinates(m_connection, window, m_root, 0, 0), nullptr));
        return size && corner ? QRect(corner->dst_x, corner->dst_y, size->width, size->height) : QRect();
    }

private:
    int m_number = 0;
    xcb_connection_t* m_connection;
    xcb_window_t m_root = XCB_NONE;
};

// Letters and digits have their own numbers, in lower case.
uint32_t ToKeySymbol(Qt::Key key)
{
    constexpr uint32_t F1 = 0xFFBE, Print = 0xFF61, Pause = 0xFF13;
    if (key >= Qt::Key_F1 && key <= Qt::Key_F35)
        return F1 + static_cast<uint32_t>(key - Qt::Key_F1);
    if (key >= Qt::Key_A && key <= Qt::Key_Z)
        return static_cast<uint32_t>(key - Qt::Key_A) + 'a';
    return key == Qt::Key_Print            ? Print
        : key == Qt::Key_Pause             ? Pause
        : key > Qt::Key_Space && key < 128 ? static_cast<uint32_t>(key)
                                           : 0;
}

std::vector<xcb_keycode_t> FindKeys(xcb_connection_t* display, uint32_t symbol)
{
    const xcb_setup_t* const setup = xcb_get_setup(display);
    const int count = setup->max_keycode - setup->min_keycode + 1;
    const auto map = Own(xcb_get_keyboard_mapping_reply(
        display, xcb_get_keyboard_mapping(display, setup->min_keycode, static_cast<uint8_t>(count)), nullptr));
    std::vector<xcb_keycode_t> keys;
    for (int key = 0; symbol != 0 && map && key < count; ++key)
        if (xcb_get_keyboard_mapping_keysyms(map.get())[key * map->keysyms_per_keycode] == symbol)
            keys.push_back(static_cast<xcb_keycode_t>(setup->min_keycode + key));
    return keys;
}

uint16_t ToModifiers(Qt::KeyboardModifiers modifiers)
{
    return static_cast<uint16_t>((modifiers & Qt::ShiftModifier ? XCB_MOD_MASK_SHIFT : 0)
        | (modifiers & Qt::ControlModifier ? XCB_MOD_MASK_CONTROL : 0)
        | (modifiers & Qt::AltModifier ? XCB_MOD_MASK_1 : 0) | (modifiers & Qt::MetaModifier ? XCB_MOD_MASK_4 : 0));
}

} // namespace

namespace X11Screen {

bool IsThere()
{
    return QGuiApplication::platformName() == QStringLiteral("xcb");
}

QRect FindActiveWindow(Part part)
{
    const RootDisplay display;
    const auto active
        = display.IsThere() ? display.ReadProperty(display.Root(), "_NET_ACTIVE_WINDOW") : std::vector<uint32_t>();
    if (active.empty() || active[0] == XCB_NONE)
        return {};
    const QRect content = display.PlaceOf(active[0]);
    const auto frame = display.ReadProperty(active[0], "_NET_FRAME_EXTENTS"); // left, right, top, bottom
    if (part == Part::Content || content.isEmpty() || frame.size() < 4)
        return content;
    return content.adjusted(-int(frame[0]), -int(frame[2]), int(frame[1]), int(frame[3]));
}

QRect FindWindowAtPointer()
{
    const RootDisplay display;
    if (!display.IsThere())
        return {};
    const auto pointer
        = Own(xcb_query_pointer_reply(display.Get(), xcb_query_pointer(display.Get(), display.Root()), nullptr));
    return pointer && pointer->child != XCB_NONE ? display.PlaceOf(pointer->child) : QRect();
}

Pointer ReadPointer()
{
    const RootDisplay display;
    if (!display.IsThere())
        return {};
    // The extension answers only those who have told which version they know.
    const auto version = Own(xcb_xfixes_query_version_reply(display.Get(),
        xcb_xfixes_query_version(display.Get(), XCB_XFIXES_MAJOR_VERSION, XCB_XFIXES_MINOR_VERSION), nullptr));
    const auto image = Own(version
            ? xcb_xfixes_get_cursor_image_reply(display.Get(), xcb_xfixes_get_cursor_image(display.Get()), nullptr)
            : nullptr);
    if (!image)
        return {};
    const QImage picture(reinterpret_cast<const uchar*>(xcb_xfixes_get_cursor_image_cursor_image(image.get())),
        image->width, image->height, QImage::Format_ARGB32_Premultiplied);
    return {picture.copy(), {image->x - image->xhot, image->y - image->yhot}};
}

} // namespace X11Screen

struct CGlobalKey::Connection {
    RootDisplay display;
    std::unique_ptr<QSocketNotifier> news;
};

CGlobalKey::CGlobalKey(const QKeySequence& keys)
{
    if (!X11Screen::IsThere() || keys.isEmpty())
        return;
    m_display = std::make_unique<Connection>();
    const RootDisplay& display = m_display->display;
    if (!display.IsThere())
        return;
    // Caps Lock and Num Lock count as modifiers, too.
    constexpr uint16_t locks[]
        = {0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2, XCB_MOD_MASK_LOCK | static_cast<uint16_t>(XCB_MOD_MASK_2)};
    const uint16_t modifiers = ToModifiers(keys[0].keyboardModifiers());
    for (const xcb_keycode_t key : FindKeys(display.Get(), ToKeySymbol(keys[0].key())))
        for (const uint16_t lock : locks) {
            const auto failure = Own(xcb_request_check(display.Get(),
                xcb_grab_key_checked(display.Get(), 0, display.Root(), modifiers | lock, key, XCB_GRAB_MODE_ASYNC,
                    XCB_GRAB_MODE_ASYNC)));
            m_isOurs |= !failure;
        }
    m_display->news = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(display.Get()), QSocketNotifier::Read);
    connect(m_display->news.get(), &QSocketNotifier::activated, this, &CGlobalKey::Read);
}

CGlobalKey::~CGlobalKey() = default;

void CGlobalKey::Read()
{
    bool isPressed = false;
    while (const auto event = Own(xcb_poll_for_event(m_display->display.Get())))
        isPressed |= (event->response_type & 0x7F) == XCB_KEY_PRESS;
    if (isPressed)
        Q_EMIT Pressed();
}
