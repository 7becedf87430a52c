// CComparatorViewWnd: a pane of the window that compares: one picture, and below it as wanted its tones, texts and
// buttons.
//
// The picture is decoded on a thread of the pane, at the size that is shown.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/PictureView/CReadAhead.h"

#include <QWidget>

class CCImageView;
class CCompareButtonBar;
class CCompareMenu;
class HistogramDisplay;

namespace orv {
class ImageHistogram;
}

class CComparatorViewWnd : public QWidget {
    Q_OBJECT

public:
    CComparatorViewWnd(CCImageView* view, CCompareButtonBar* buttons, QWidget* parent);
    ~CComparatorViewWnd() override;

    // Empty: nothing. The thumbnail stands in until the picture is there, unless it has been read ahead.
    void Show(const DirEntryRefCountPtr& entry, const QImage& thumbnail, CReadAhead& readAhead);
    void Reload(); // its file changed
    [[nodiscard]] const DirEntryRefCountPtr& GetEntry() const { return m_entry; }
    [[nodiscard]] CCImageView& View() const { return *m_view; }
    [[nodiscard]] CCompareMenu& Texts() const { return *m_texts; }
    [[nodiscard]] HistogramDisplay& Histogram() const { return *m_histogram; }

    void SetActive(bool active);       // it gets a frame
    void CountTonesFor(bool somebody); // who listens, also while they aren't shown here
    void ShowParts(bool histogram, bool texts, bool buttons);

Q_SIGNALS:
    void Used(); // it has the keyboard now
    void FileDropped(const QString& path);
    void TonesCounted(const orv::ImageHistogram& histogram);

protected:
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* view, QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void OnPageChanged();
    void CountTones();

    CCImageView* const m_view;
    HistogramDisplay* const m_histogram;
    CCompareMenu* const m_texts;
    CCompareButtonBar* const m_buttons;
    DirEntryRefCountPtr m_entry;
    bool m_isActive = false, m_countsAlways = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // count the tones
};
