// CInfoPalette: a card with camera, lens and exposure of one picture, like the display on top of a camera.
//
// A worker reads the values; until they are there the card keeps those of the picture before, so nothing flickers.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ThemeLib/CThemedControl.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/PictureView/CameraSummary.h"

class IBrowser;

class CInfoPalette : public CThemedControl {
    Q_OBJECT

public:
    CInfoPalette(IBrowser& browser, QWidget* parent);
    ~CInfoPalette() override;

    void SetEntry(const DirEntryRefCountPtr& entry); // anything but a picture leaves the card empty
    void Refresh();
    void ChooseFooter(); // asks which fields its last line shows

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void PaintControl(QPainter& painter) override;
    bool event(QEvent* event) override;

private:
    void Show(const CameraSummary& summary);
    [[nodiscard]] QRect GetCard() const;
    [[nodiscard]] QRect GetRow(int top, int height) const;
    [[nodiscard]] QRect GetCell(int top, int height, size_t column) const;
    [[nodiscard]] QString GetTip(QPoint point) const;

    IBrowser& m_browser;
    DirEntryRefCountPtr m_entry;
    CameraSummary m_summary;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
