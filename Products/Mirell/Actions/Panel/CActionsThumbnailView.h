// CActionsThumbnailView: the actions of a category, each with what it would make of the own picture; or as plain names.
//
// What is seen is rendered first, on a worker. A picture that failed says so, and is tried again with the next source.
#pragma once

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/ThemeLib/List/CMirellHintSinkController.h"
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"
#include "Products/Mirell/Actions/Panel/ActionPreviews.h"

class CActionsThumbnailView final : public GroupingListView {
    Q_OBJECT

public:
    explicit CActionsThumbnailView(QWidget* parent = nullptr);
    ~CActionsThumbnailView() override;

    void SetActions(Actions actions);                                                    // what was chosen stays chosen
    void SetSource(ActionSourcePtr source, std::shared_ptr<orv::CColorManager> colours); // null: there is no picture
    void ShowNames(bool namesOnly);
    [[nodiscard]] bool ShowsNames() const { return Mode() == ListMode::Rows; }

    [[nodiscard]] ActionPtr GetChosen() const; // null: none
    void Choose(const QString& guid);

    [[nodiscard]] static QSize GetPictureBox(); // in screen pixels

    [[nodiscard]] QString GetRowText(int row) const override;

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;

private:
    struct Picture {
        QImage image; // null: it failed
    };

    void Render(int row);
    void FollowView();
    void DrawPicture(QPainter& painter, const QRect& box, const QString& guid) const;

    mutable std::mutex m_lock; // guards the five below, which the worker reads
    Actions m_actions;
    bool m_isFilled = false; // the actions are known
    ActionSourcePtr m_source;
    std::shared_ptr<orv::CColorManager> m_colours;
    QHash<QString, Picture> m_pictures; // by GUID
    int m_round = 0;                    // counts sources

    std::atomic<bool> m_isEnding = false;
    orv::UiPort m_port{this};
    CMirellHintSinkController m_renderer{[this](int row) { Render(row); }}; // last: its thread ends first
};
