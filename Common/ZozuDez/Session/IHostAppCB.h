// IHostAppCB: what the editor asks of the window that it lives in, in roles. A function asks for the role it needs.
//
// The answers written here are those of a host without a person: it shows nothing, agrees, and can go nowhere.
// What the editor merely tells are signals of the session's classes. Everything is called on the session's thread.
#pragma once

#include <QString>

#include <functional>

namespace orv {

class IEditProgress {
public:
    // Until EndProgress the document can't be changed. `cancel` may be called at any time in between.
    virtual void BeginProgress(const QString& /*text*/, std::function<void()> /*cancel*/) { }
    virtual void StepProgress(int /*done*/, int /*total*/) { }
    virtual void EndProgress() { }

protected:
    ~IEditProgress() = default;
};

class IEditMessages {
public:
    virtual void ShowScreenMessage(const QString& /*text*/, int /*seconds*/) { } // over the picture
    virtual void ShowError(const QString& /*text*/) { }
    virtual bool ConfirmRasterizeText() { return true; } // a filter was chosen on a text layer
    virtual bool AskKeepLayerEffects() { return true; }  // when texts with effects become pixels

protected:
    ~IEditMessages() = default;
};

// For pages and tools with buttons that lead elsewhere. They call these through CPreviewWorker::WhenIdle.
class IEditNavigation {
public:
    [[nodiscard]] virtual bool CanGoForward() const { return false; }
    [[nodiscard]] virtual bool CanGoBack() const { return false; }
    virtual void ShowNextImage() { }
    virtual void ShowPreviousImage() { }
    virtual void GoToImage(int /*index*/) { }
    virtual void DeleteCurrentImage() { }
    virtual bool LeaveSubMode() { return true; } // false: the person chose to stay

protected:
    ~IEditNavigation() = default;
};

class IEditFiles {
public:
    virtual bool SaveEditedImage() { return false; } // "Done": false when the person cancelled or it failed
    virtual void ExportImage() { }
    virtual void AddImageFileAsLayer(const QString& /*path*/, int /*index*/) { }

    [[nodiscard]] virtual QString GetFileExtension() const { return {}; } // of the edited file; without the dot

    // Of the document's pixels; empty: the usual colours.
    [[nodiscard]] virtual QByteArray GetColorProfile() const { return {}; }

    // The text with its metadata fields filled in from the picture's file.
    [[nodiscard]] virtual QString FormatMetadataText(const QString& text) const { return text; }
    [[nodiscard]] virtual QString PickMetadataFields() { return {}; } // asks the person

protected:
    ~IEditFiles() = default;
};

class IHostAppCB
    : public IEditProgress
    , public IEditMessages
    , public IEditNavigation
    , public IEditFiles {
public:
    virtual ~IHostAppCB() = default;
};

} // namespace orv
