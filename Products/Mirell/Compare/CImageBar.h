// CImageBar: one to four pictures side by side, with one that is used.
//
// Zoom and place go together as people want it. The neighbours of the picture that is used are read ahead.
#pragma once

#include "Products/Mirell/Compare/CComparatorViewWnd.h"

#include <array>

class CommandActions;
class QGridLayout;

namespace orv {
class COptions;
enum class ZoomMode;
} // namespace orv

class CImageBar : public QWidget {
    Q_OBJECT

public:
    static constexpr int MostPanes = 4;
    using FindThumbnail = std::function<QImage(const DirEntryRefCountPtr&)>;

    CImageBar(CommandActions& actions, orv::COptions& options, FindThumbnail findThumbnail, QWidget* parent);
    ~CImageBar() override;

    // In their order. A pane whose picture has gone is empty.
    void SetItems(const CDirRefTable& items);
    void SetPaneCount(int count); // empty panes take the next pictures that no other pane shows
    [[nodiscard]] int GetPaneCount() const { return m_paneCount; }
    [[nodiscard]] CComparatorViewWnd& Pane(int index) const { return *m_panes[size_t(index)]; }
    [[nodiscard]] const DirEntryRefCountPtr& GetItem(int pane) const { return Pane(pane).GetEntry(); }

    void SetActivePane(int pane, bool takesKeyboard = true);
    [[nodiscard]] int GetActivePane() const { return m_active; }
    [[nodiscard]] CCImageView& ActiveView() const { return Pane(m_active).View(); }
    [[nodiscard]] const DirEntryRefCountPtr& GetActiveItem() const { return GetItem(m_active); }

    void ShowItem(int pane, const DirEntryRefCountPtr& item);
    int MoveUp(); // into the panes that are empty; returns how many have a picture
    // The nearest picture in this direction that no other pane shows; empty at the end.
    [[nodiscard]] DirEntryRefCountPtr FindFreeItem(int pane, int direction) const;
    void Forget(const DirEntryRefCountPtr& item); // its file changed: what shows it reads it again

    // These mean all panes while the zoom is locked.
    void SetZoomMode(orv::ZoomMode mode);
    void SetZoom(double zoom);
    void StepZoom(int direction, std::optional<QPointF> position = {}); // each from its own

    void ApplyOptions(); // of CCompareOptions
    void FitTexts();     // all get the height of the longest

Q_SIGNALS:
    void ActivePaneChanged();
    void ItemsShown();   // other pictures are in the panes
    void StateChanged(); // zoom, or a picture is ready
    void MenuRequested(QPoint globalPosition);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Connect(int index);
    void ReadAhead();
    template<class Call>
    void ForZoomedPanes(Call call);

    orv::COptions& m_options;
    const FindThumbnail m_findThumbnail;
    CDirRefTable m_items;
    std::array<CComparatorViewWnd*, MostPanes> m_panes{};
    QGridLayout* m_grid;
    int m_paneCount = 0, m_active = 0;
    bool m_isFollowing = false; // panes that follow another one's move
    orv::UiPort m_port{this};
    CReadAhead m_readAhead;
};
