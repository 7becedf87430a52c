// CSelectItemsFileList: the two lists of a window in which people choose files: what is offered, and what they chose.
#pragma once

#include "Products/Mirell/FileList/CCollectedFileList.h"

class CSelectItemsFileList : public CCollectedFileList {
    Q_OBJECT

public:
    enum class Role { Offer, Choice, ChoiceWithoutRepeats, ChoiceWithFilms };
    CSelectItemsFileList(IBrowser& browser, Role role, QWidget* parent);

    void SetEntries(const CDirRefTable& entries); // of a choice: behind those that are there

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return false; }
    [[nodiscard]] QSize GetThumbnailSize() const override;

    void ActivateSelection() override; // a folder is shown
    [[nodiscard]] bool CanReorder() const override { return m_role != Role::Offer; }
    [[nodiscard]] bool InsertsDrops() const override { return m_role != Role::Offer; }
    [[nodiscard]] Qt::DropAction ChooseDropAction(
        const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const override;

protected:
    [[nodiscard]] bool Takes(const IDirEntry& entry) const override;
    [[nodiscard]] bool TakesRepeated() const override { return m_role != Role::ChoiceWithoutRepeats; }

private:
    const Role m_role;
};
