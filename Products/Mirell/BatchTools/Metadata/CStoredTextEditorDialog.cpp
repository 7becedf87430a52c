#include "Products/Mirell/BatchTools/Metadata/CStoredTextEditorDialog.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

using orv::Str;

CStoredTextEditorDialog::CStoredTextEditorDialog(QWidget* owner, const QStringList& texts, int mostTexts)
    : CMirellDialog(owner, Str(260012, "Stored texts"), 460)
    , m_mostTexts(mostTexts)
    , m_new(new QLineEdit)
    , m_list(new QListWidget)
    , m_add(PushButton(Str(260018, "Add")))
    , m_remove(PushButton(Str(260019, "Remove")))
{
    auto* line = new QHBoxLayout;
    line->addWidget(m_new, 1);
    line->addWidget(m_add);
    Body()->addLayout(line);
    Body()->addWidget(m_list, 1);
    m_new->setPlaceholderText(Str(260020, "New text"));
    m_new->setAccessibleName(m_new->placeholderText());
    m_list->setAccessibleName(windowTitle());
    m_list->addItems(texts);
    m_list->setCurrentRow(0);

    QPushButton* close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    SetButtons({m_remove, nullptr, close});
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_add, &QPushButton::clicked, this, &CStoredTextEditorDialog::Add);
    connect(m_remove, &QPushButton::clicked, this, &CStoredTextEditorDialog::Remove);
    connect(m_new, &QLineEdit::textChanged, this, &CStoredTextEditorDialog::UpdateButtons);
    UpdateButtons();
    m_new->setFocus();
}

QStringList CStoredTextEditorDialog::GetTexts() const
{
    QStringList texts;
    for (int row = 0; row < m_list->count(); ++row)
        texts += m_list->item(row)->text();
    return texts;
}

void CStoredTextEditorDialog::Add()
{
    m_list->addItem(m_new->text());
    m_list->setCurrentRow(m_list->count() - 1);
    m_new->clear();
    m_new->setFocus();
}

void CStoredTextEditorDialog::Remove()
{
    delete m_list->takeItem(m_list->currentRow());
    UpdateButtons();
}

void CStoredTextEditorDialog::UpdateButtons()
{
    const bool canAdd = !m_new->text().isEmpty() && m_list->count() < m_mostTexts;
    m_add->setEnabled(canAdd);
    m_add->setDefault(canAdd); // Enter adds what was typed
    m_remove->setEnabled(m_list->count() > 0);
}
