// CFaceListCtrl: the list of a People window: persons, the faces of one, those that have no name, suggestions.
//
// What differs stands in its FaceListStyle. It shows what it is given and tells what people do; it changes nothing.
// New items find selection, focus and a name that is being typed again by their ids. While the pointer is over a face
// there are buttons: in the corner one that takes it away, beside a suggested name the two answers.
#pragma once

#include "Common/ThemeLib/List/CMirellHintSinkController.h"
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/People/CFacePictures.h"
#include "Products/Mirell/People/FaceListItem.h"

struct FaceListStyle {
    QString name;            // for screen readers
    bool hasCaption = true;  // the name, which can be typed there
    bool hasPictures = true; // follows the choice between faces and whole pictures
    QString removeTip = {};  // without it nothing can be taken away
    QString prompt = {};     // for who has no name
    std::function<QStringList()> getNames = [] { return QStringList(); }; // offered while one types
};

class CFaceListCtrl final : public GroupingListView {
    Q_OBJECT

public:
    // Without `pictures` all have the same one.
    CFaceListCtrl(CFacePictures* pictures, FaceListStyle style, QWidget* parent = nullptr);
    ~CFaceListCtrl() override;

    void SetItems(SharedFaceListItems items);
    void SetHeading(const QString& heading);                       // with the count
    void SetNotice(const QString& what, const QString& help = {}); // while the list is empty

    [[nodiscard]] const FaceListItems& GetItems() const { return *m_items; }
    [[nodiscard]] FaceListItems GetSelectedItems() const;
    void SelectItems(const std::function<bool(const FaceListItem&)>& which);

    [[nodiscard]] QString GetRowText(int row) const override;

Q_SIGNALS:
    // Enter and Tab confirm; who clicks elsewhere only changes what he has changed.
    void NameTyped(const FaceListItem& item, const QString& name, bool isConfirmed);
    void Answered(const FaceListItem& item, bool isRight);
    void RemoveWanted(const FaceListItem& item);
    void MenuRequested(QPoint globalPosition);

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawHeading(QPainter& painter, const QRect& rect) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;
    bool PressItemMark(int row, QMouseEvent* event) override;
    QRect GetLabelRect(int row) const override;
    QString GetLabelText(int row) const override;
    int GetLabelMaxLength() const override { return 60; }
    std::optional<QStringList> GetLabelCompletions() const override;
    bool CommitLabelEdit(int row, const QString& name, EditEnd end) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool viewportEvent(QEvent* event) override;

private:
    using Keys = std::vector<CFacePictures::Key>;
    enum class Part { Picture, Label, Yes, No, Remove };
    struct Cell {
        QRect picture, caption, yes, no, remove;
    };
    [[nodiscard]] Cell GetCell(const QRect& rect) const;
    [[nodiscard]] Part HitPart(int row, QPoint point) const;
    [[nodiscard]] CFacePictures::Key KeyOf(const FaceListItem& item) const;
    [[nodiscard]] const FaceListItem* ItemAt(int row) const;
    void DrawPicture(QPainter& painter, const QRect& picture, const FaceListItem& item) const;
    void DrawCaption(QPainter& painter, const QRect& caption, const FaceListItem& item, ListRowState state) const;
    void DrawButton(QPainter& painter, const QRect& button, const char* icon) const;
    [[nodiscard]] SharedFaceListItems KeepGroupIDs(const SharedFaceListItems& items) const;
    void MergeItems(const SharedFaceListItems& items);
    void ReplaceItems(const SharedFaceListItems& items);
    void ShareKeys();
    void LoadPicture(int row);

    CFacePictures* const m_pictures;
    const FaceListStyle m_style;
    SharedFaceListItems m_items = std::make_shared<FaceListItems>();
    QString m_heading, m_notice, m_help;

    std::mutex m_lock;                  // guards the one below
    std::shared_ptr<const Keys> m_keys; // of the rows, for the worker

    orv::UiPort m_port{this};
    CMirellHintSinkController m_prefetch{[this](int row) { LoadPicture(row); }}; // last: its thread ends first
};
