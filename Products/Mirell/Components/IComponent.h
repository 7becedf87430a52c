// What component libraries and the program know of each other.
//
// A component is a shared library in the folder "Components" beside the program, or in the person's own
// (~/.local/share/Orv Systems/Components). It is written in C++ with this program's headers, and built for one version
// of it. It exports three C functions, and is loaded when somebody wants one of its interfaces:
//
//     extern "C" void GetAllComponentInterfaceGUIDs(void* table, void (*add)(void* table, const orv::Guid& id));
//     extern "C" void* QueryComponentInterface(void* what);      // a ComponentRequest
//     extern "C" void FreeComponentInterface(void* interface);   // that it answered
//
// Those that offer `ComponentWindow` are asked for it when a Manage window opens. tests/component is the one to
// imitate.
#pragma once

#include "Common/Base/Values.h"

#include <QString>

#include <cstdint>
#include <memory>

class CCollectedFileList;
class CDataManager;
class CDirRefTable;
class CPlugInView;
class HistogramDisplay;
class IBrowser;
class QWidget;

namespace orv {
class COptions;
class Image;
class ImageView;
} // namespace orv

struct IInterfaceProvider {
    virtual void* QueryInterface(const orv::Guid& id) = 0;

protected:
    ~IInterfaceProvider() = default;
};

struct IInterfaceListener {
    virtual void OnNotify(const orv::Guid& id, intptr_t value) = 0;

protected:
    ~IInterfaceListener() = default;
};

// A window to which components attach things for each other. Providers and listeners stay their makers'.
class IComponentConsumer {
public:
    virtual void SetInterface(const orv::Guid& id, IInterfaceProvider* provider) = 0; // in the place of another one
    virtual void RemoveInterface(const orv::Guid& id) = 0;
    [[nodiscard]] virtual void* QueryInterface(const orv::Guid& id) const = 0; // null: nobody provides it
    virtual void AddListener(const orv::Guid& id, IInterfaceListener* listener) = 0;
    virtual void RemoveListener(const orv::Guid& id, IInterfaceListener* listener) = 0;
    virtual void Notify(const orv::Guid& id, intptr_t value) = 0; // the last that came hears it first

protected:
    ~IComponentConsumer() = default;
};

// What the program does for components.
class IComponentManagerHostAdapter {
public:
    [[nodiscard]] virtual CDataManager& GetDataManager() = 0;
    [[nodiscard]] virtual std::shared_ptr<orv::COptions> GetOptions() = 0;
    [[nodiscard]] virtual std::unique_ptr<orv::Image> CreateImage(const QString& path) = 0;
    // Pictures with their names. It comes and goes with its parent, which it fills.
    virtual CCollectedFileList* CreateThumbnailView(IBrowser& browser, QWidget* parent) = 0;
    // Of one picture, of its tones, and of a film that plays.
    virtual orv::ImageView* CreateImageView(QWidget* parent) = 0;
    virtual HistogramDisplay* CreateHistogramView(QWidget* parent) = 0;
    virtual CPlugInView* CreatePlugInView(QWidget* parent) = 0;
    // Lets the person choose; empty when nothing was.
    [[nodiscard]] virtual CDirRefTable SelectItems(IBrowser& browser) = 0;

protected:
    ~IComponentManagerHostAdapter() = default;
};

struct ComponentRequest {
    orv::Guid id;
    IBrowser* browser;
    IComponentConsumer* window;
    IComponentManagerHostAdapter* host;
};

// Asked for with a new Manage window; what is answered is given back when that window goes.
inline constexpr orv::Guid ComponentWindow{
    0x6D1E2C4A, 0x53B0, 0x4D8C, {0x9A, 0x41, 0x0E, 0x7B, 0xC2, 0x35, 0x88, 0x10}};

// Each Manage window tells it after what is selected has changed: the value is how many.
inline constexpr orv::Guid SelectionChanged{
    0x06457E5F, 0x5753, 0x4D24, {0x94, 0x8A, 0xC0, 0x41, 0xB4, 0xDD, 0xB3, 0xEF}};
