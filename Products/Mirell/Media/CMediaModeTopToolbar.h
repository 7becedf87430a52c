// CMediaModeTopToolbar: the bar of a Media window: what the list shows, in which groups and order, and the panes.
#pragma once

#include <QToolBar>

class CChip;
class CChoiceButton;
class CModeFrameWnd;
class CRatingCtrl;
class QComboBox;

namespace orv {
class COptions;
}

class CMediaModeTopToolbar final : public QToolBar {
    Q_OBJECT

public:
    explicit CMediaModeTopToolbar(CModeFrameWnd& frame);

    void Follow();                            // the settings
    void SetFolder(const QString& name = {}); // that the list is limited to

Q_SIGNALS:
    void FilterChanged(); // the settings have it
    void AllFoldersWanted();

private:
    CChoiceButton* AddChoice(const QString& label, const QString& name, const QString& menu);

    CModeFrameWnd& m_frame;
    orv::COptions& m_options;
    QToolButton* m_tagged;
    QComboBox* m_comparison;
    CRatingCtrl* m_rating;
    CChip* m_folder = nullptr;
    QAction* m_folderPlace; // before it
    CChoiceButton *m_groups, *m_order;
};
