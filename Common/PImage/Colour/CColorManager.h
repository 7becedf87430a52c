// CColorManager: turns pictures into the colours of one screen, as the user's settings want it.
//
// Any thread may call it, but the first call may wait for the desktop: let it be a worker's. Transforms are kept:
// making one takes about 2 ms.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Utils/LockedRefPtr.h"

#include <map>
#include <mutex>
#include <optional>

class QWidget;

namespace orv {

class CColorManager {
public:
    // `screenName`: QScreen::name(). Its profile is looked up when it is first needed; empty: sRGB.
    CColorManager(LockedRefPtr<CColorMgtOptions> options, QString screenName);
    virtual ~CColorManager() = default;

    [[nodiscard]] virtual bool IsEnabled() const;

    // For pictures with this profile; without one the profile of the settings counts. Null: nothing to do.
    [[nodiscard]] std::shared_ptr<const CColorTransform> GetTransform(const QByteArray& pictureProfile);

    // The source itself when nothing is to be done, and for greys.
    [[nodiscard]] CDIBPtr TransformDIB(const CDIBPtr& source, const QByteArray& pictureProfile = {});

protected:
    // The picture is shown as it would look on another device.
    struct Proof {
        QString profilePath;
        int intent = 1;
        bool marksLostColours = false;
    };
    [[nodiscard]] virtual std::optional<Proof> GetProof() const;

    LockedRefPtr<CColorMgtOptions> m_options;

private:
    [[nodiscard]] std::shared_ptr<const CColorTransform> FindTransform(
        const QByteArray& pictureProfile, PixelFormat format);

    struct Kept {
        ColourRoute route;
        PixelFormat format;
        std::shared_ptr<const CColorTransform> transform;
    };

    QString m_screenName;
    std::once_flag m_hasProfile;
    QByteArray m_deviceProfile;

    std::mutex m_lock;        // guards what follows
    std::vector<Kept> m_kept; // the latest last
};

// Works only while the user wants previews in true colours too.
class CPreviewColorManager : public CColorManager {
public:
    using CColorManager::CColorManager;
    [[nodiscard]] bool IsEnabled() const override;
};

enum class PrintColorMode { ByProgram = 0, ByPrinter = 1 };

// What the user has chosen for one print.
class IPrintColorManagementOptions {
public:
    virtual ~IPrintColorManagementOptions() = default;

    [[nodiscard]] virtual QString GetProfile() const = 0; // the printer's, as a path
    [[nodiscard]] virtual int GetIntent() const = 0;
    [[nodiscard]] virtual PrintColorMode GetMode() const = 0;
    [[nodiscard]] virtual bool GetUseExif22() const = 0; // JPEG files go to the printer as they are
    [[nodiscard]] virtual bool GetSoftProof() const = 0;
    [[nodiscard]] virtual bool GetGamutWarning() const = 0;
};

// For the preview of a print: shows what the printer will make of the colours.
class CPrintColorManager : public CColorManager {
public:
    CPrintColorManager(
        LockedRefPtr<CColorMgtOptions> options, QString screenName, const IPrintColorManagementOptions& print);

protected:
    [[nodiscard]] std::optional<Proof> GetProof() const override;

private:
    const IPrintColorManagementOptions& m_print;
};

// One manager for each screen; a window may move from one to another.
class CMultiMonitorColorManager {
public:
    enum class Kind { Screen, Preview };
    explicit CMultiMonitorColorManager(LockedRefPtr<CColorMgtOptions> options, Kind kind = Kind::Screen);
    CMultiMonitorColorManager(LockedRefPtr<CColorMgtOptions> options, const IPrintColorManagementOptions& print);

    [[nodiscard]] std::shared_ptr<CColorManager> GetForWindow(const QWidget& window);

private:
    LockedRefPtr<CColorMgtOptions> m_options;
    Kind m_kind = Kind::Screen;
    const IPrintColorManagementOptions* m_pPrint = nullptr;
    std::map<QString, std::shared_ptr<CColorManager>> m_managers; // by the screen's name
};

} // namespace orv
