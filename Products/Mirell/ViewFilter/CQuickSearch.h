// CQuickSearch: the search field beside the address box. It remembers the last searches; the arrow key down shows them.
#pragma once

#include <QLineEdit>

class IBrowser;
class QAction;

class CQuickSearch : public QLineEdit {
    Q_OBJECT

public:
    CQuickSearch(IBrowser& browser, QWidget* parent);

    void ShowHistory();

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void RunSearch(const QString& text);
    void RestoreText(); // of the search that is shown
    [[nodiscard]] QStringList GetHistory() const;
    void SetHistory(const QStringList& searches);
    void ToggleScope();
    void ShowScope();

    IBrowser& m_browser;
    QStringList m_history; // the newest first
    QAction* m_scope;
};
