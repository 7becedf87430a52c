#include "tray/Hub/Idle/CXIdleSource.h"

#include <xcb/screensaver.h>

#include <cstdlib>

CXIdleSource::CXIdleSource()
    : m_connection(xcb_connect(nullptr, nullptr))
{
    if (xcb_connection_has_error(m_connection))
        return;
    const xcb_query_extension_reply_t* const extension = xcb_get_extension_data(m_connection, &xcb_screensaver_id);
    if (extension && extension->present)
        m_root = xcb_setup_roots_iterator(xcb_get_setup(m_connection)).data->root;
}

CXIdleSource::~CXIdleSource()
{
    xcb_disconnect(m_connection);
}

std::optional<std::chrono::milliseconds> CXIdleSource::GetIdleTime()
{
    if (m_root == 0)
        return {};
    const std::unique_ptr<xcb_screensaver_query_info_reply_t, decltype(&free)> info(
        xcb_screensaver_query_info_reply(m_connection, xcb_screensaver_query_info(m_connection, m_root), nullptr),
        &free);
    if (!info)
        return {};
    m_isSaverOn = info->state == XCB_SCREENSAVER_STATE_ON;
    return std::chrono::milliseconds(info->ms_since_user_input);
}
