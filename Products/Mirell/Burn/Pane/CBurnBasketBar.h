// CBurnBasketBar: the pane of the burn basket: the folders of the disc, the files in one of them, and how full it is.
#pragma once

#include <QWidget>

#include <memory>

class CBurnBasket;
class CBurnFileList;
class CBurnFolderTreeCtrl;
class CBurnSizeCtrl;
class IBrowser;
class QComboBox;
class QSplitter;

class CBurnBasketBar : public QWidget {
    Q_OBJECT

public:
    CBurnBasketBar(IBrowser& browser, CBurnBasket& basket);
    ~CBurnBasketBar() override;

    [[nodiscard]] CBurnFileList& List() const { return *m_list; }
    [[nodiscard]] CBurnFolderTreeCtrl& Folders() const { return *m_folders; }
    [[nodiscard]] bool IsInFolders() const; // the keyboard

Q_SIGNALS:
    void BurnWanted();
    void MenuWanted(QPoint globalPosition);

private:
    void ShowSize();

    IBrowser& m_browser;
    CBurnBasket& m_basket;
    QSplitter* m_splitter;
    CBurnFolderTreeCtrl* m_folders;
    std::unique_ptr<CBurnFileList> m_list;
    CBurnSizeCtrl* m_size;
    QComboBox* m_disc;
};
