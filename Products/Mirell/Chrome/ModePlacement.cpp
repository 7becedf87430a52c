#include "Products/Mirell/Chrome/ModePlacement.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <QWidget>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_placement = "ModeWndPos"_L1;

orv::RegKey SettingsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

} // namespace

void TakePlaceOf(QWidget& frame, const QWidget& other)
{
    const QRect place = other.normalGeometry().isValid() ? other.normalGeometry() : other.geometry();
    const Qt::WindowStates state = other.windowState() & Qt::WindowMaximized;
    frame.setWindowState(Qt::WindowNoState);
    frame.setGeometry(place);
    if (QWindow* window = frame.windowHandle()) // also when it stood there before: else the desktop chooses anew
        window->setGeometry(place);
    frame.setWindowState(state);
}

void SaveWindowPlacement(const QByteArray& geometry)
{
    SettingsKey().SetBinary(s_placement, geometry);
}

void RestoreModeWindowPlacement(QWidget& frame)
{
    const auto placement = SettingsKey().QueryValue(s_placement);
    const bool isKnown = placement && frame.restoreGeometry(*placement);
    frame.setWindowState(isKnown ? frame.windowState() & Qt::WindowMaximized : Qt::WindowMaximized);
}
