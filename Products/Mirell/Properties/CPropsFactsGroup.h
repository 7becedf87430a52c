// CPropsFactsGroup: a group of names and texts that nobody changes.
#pragma once

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Products/Mirell/Properties/PropsFacts.h"

class CPropsTextEdit;

class CPropsFactsGroup : public CPropsGroup {
    Q_OBJECT
public:
    using CPropsGroup::CPropsGroup;

    void Show(const PropsFacts& facts); // above what else stands in the group; without any it is hidden
    void SetText(const QString& name, const QString& text);

Q_SIGNALS:
    void FolderRequested();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Row {
        QString name;
        QWidget* widget;
        CPropsTextEdit* text;
    };

    Row MakeRow(const PropsFact& fact);

    std::vector<Row> m_rows;
};
