// IViewerSubMode: what fills the View window at a time - View, Edit or Develop.
//
// A sub-mode is a CViewerFeature that has this interface too, and names the mode that it is as its only one. It never
// goes to another picture or mode by itself: it asks the listing or the host, and is called back from there.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/PImage/CDIBPtr.h"
#include "Products/Mirell/Chrome/IModeInterface.h"

#include <QPoint>

#include <functional>

class QKeyEvent;
class QWidget;

namespace orv {
class Image;
}

// Why the picture that is open shall go.
enum class LeaveReason {
    OtherPicture, // of the listing
    OtherListing, // files from outside
    Removed,      // from the listing: by command, cut or dragged away
    Delete,       // the person wants to; it may still be called off, or fail
    FileGone,     // somebody else has deleted it. No question: whoever has unsaved work stays
    SubMode,
    OtherMode,
    Close,
    EndOfProgram // no question, and no staying: unsaved work goes to a safe place
};

enum class FileChange { Content, Name, Gone };

class IViewerSubMode {
public:
    // An empty entry: may it be entered without a picture? Where the listing comes to one that it can't, View takes
    // over.
    [[nodiscard]] virtual bool CanOpen(const DirEntryRefCountPtr& entry) const = 0;
    // Its canvas, menus, keys and layout are in place, and Load follows. `shown` is what the one before had of that
    // picture, if anything.
    virtual void Enter(AppMode from, const orv::CDIBPtr& shown) = 0;
    virtual void Load(const DirEntryRefCountPtr& entry) = 0; // in place of what is open; empty: nothing
    virtual void Leave() = 0;                                // lets go of what is open

    // Asks and saves, and then calls `answer` exactly once, at once or later. It keeps what is open even when it
    // agrees, until Load or Leave come: what was planned may still fail.
    virtual void ConfirmLeave(LeaveReason, std::function<void(bool agrees)> answer) { answer(true); }
    virtual void WhenIdle(std::function<void()> then) { then(); } // when no stroke, filter or save is under way

    virtual void FileChanged(FileChange) { }                    // that of the current entry, also by its own save
    virtual bool TakeKey(const QKeyEvent&) { return false; }    // one that no command and no widget has taken
    virtual void ShowContextMenu(QPoint /*globalPosition*/) { } // of the canvas
    virtual void ShowStripMenu(QPoint globalPosition) { ShowContextMenu(globalPosition); }
    [[nodiscard]] virtual bool SelectsSeveral() const { return false; } // in the film strip, for that menu
    virtual void ShowStatus() { } // the facts of the status bar are its own; now they may have changed

    [[nodiscard]] virtual orv::CDIBPtr GetPixels() const = 0; // as they are shown, maybe reduced
    // A snapshot that is looked at. Null: the picture itself is shown.
    [[nodiscard]] virtual std::shared_ptr<orv::Image> GetShownForNow() const { return nullptr; }
    [[nodiscard]] virtual QWidget* Canvas() = 0; // the window owns it from the first call; sub-modes may share one

protected:
    ~IViewerSubMode() = default;
};
