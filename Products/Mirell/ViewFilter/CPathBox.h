// CPathBox: says where one is and takes one elsewhere: by the folders of the way, by a typed path, by those of before.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/ViewFilter/CFolderBreadcrumb.h"

#include <future>

class IBrowser;
class QComboBox;
class QStackedLayout;
class QStringListModel;

class CPathBox : public QWidget {
    Q_OBJECT

public:
    CPathBox(IBrowser& browser, QWidget* parent);
    ~CPathBox() override;

    void SetFolder(const DirEntryRefCountPtr& folder);
    void SetCaption(const QString& text);     // for what is no single folder
    void EditPath(const QString& typed = {}); // an empty text: the folder that is shown, selected
    void ShowDropDown();                      // the folders of before
    void Forget(const CDirRefTable& gone);    // where they were stays nowhere, also not in the settings

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void NavigateTo(const QString& typed);
    void ShowFolder(const DirEntryRefCountPtr& folder);
    void ShowPath(); // instead of the field
    void Remember(const QString& path, const QString& icon);
    void SaveHistory();
    void Suggest(const QString& typed); // the folders that it may become
    void TakeSuggestion();
    void CheckHistory(); // what is gone leaves it, the others get their own icons
    void ShowSubfolders(const DirEntryRefCountPtr& folder, const DirEntryRefCountPtr& current, QPoint globalPosition);

    IBrowser& m_browser;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;     // look whether a folder is there, and what is in it
    orv::CThreadStore m_lookThreads; // for suggestions and the history; going elsewhere doesn't stop them
    std::future<void> m_saving;      // waits for the write when it goes
    QStackedLayout* m_stack;
    CFolderBreadcrumb* m_breadcrumb;
    QComboBox* m_edit;
    QString m_path;
    QStringListModel* m_suggestions;
    QString m_suggestedIn; // as it was typed, with its slash
};
