#include "Products/Mirell/PictureView/CZoomToDlg.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/PictureView/Commands.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

CZoomToDlg::CZoomToDlg(QWidget* owner, double zoom, std::optional<bool> keepsZoom)
    : CMirellDialog(owner, Str(122807, "Zoom to"), 340)
    , m_modes(new QButtonGroup(this))
    , m_percent(new QComboBox)
    , m_keep(new QCheckBox(Str(122809, "Keep this zoom for the next pictures")))
{
    Body()->setSpacing(Look::RowGap);
    const auto makeChoice = [this](const QString& text, ZoomMode mode) {
        auto* choice = new QRadioButton(text);
        m_modes->addButton(choice, int(mode));
        return choice;
    };
    Body()->addWidget(makeChoice(CommandName(Cmd::FitWindow, NameStyle::Mnemonic), ZoomMode::FitWindow));
    Body()->addWidget(makeChoice(CommandName(Cmd::FitWidth, NameStyle::Mnemonic), ZoomMode::FitWidth));
    Body()->addWidget(makeChoice(CommandName(Cmd::FitHeight, NameStyle::Mnemonic), ZoomMode::FitHeight));

    QRadioButton* number = makeChoice(Str(122808, "Per cent"), ZoomMode::Locked);
    number->setChecked(true);
    m_percent->setEditable(true);
    m_percent->setInsertPolicy(QComboBox::NoInsert);
    m_percent->setCompleter(nullptr);
    m_percent->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[0-9]{0,5}"_s), this));
    m_percent->setAccessibleName(Str(122807, "Zoom to"));
    FixTextWidth(m_percent, 100);
    for (const int step : ZoomSteps)
        m_percent->addItem(QString::number(step));
    m_percent->setEditText(QString::number(std::lround(zoom * 100)));
    connect(m_percent, &QComboBox::editTextChanged, number, [number] { number->setChecked(true); });
    auto* row = new QHBoxLayout;
    row->addWidget(number);
    row->addWidget(m_percent);
    row->addStretch();
    Body()->addLayout(row);

    m_keep->setChecked(keepsZoom.value_or(false));
    Body()->addSpacing(Look::GroupGap - Look::RowGap);
    Body()->addWidget(m_keep);
    m_keep->setVisible(keepsZoom.has_value());
    SetAction(Str(122810, "Zoom"));
    m_percent->setFocus();
    m_percent->lineEdit()->selectAll();
}

ZoomMode CZoomToDlg::GetMode() const
{
    return ZoomMode(m_modes->checkedId());
}

double CZoomToDlg::GetZoom() const
{
    return m_percent->currentText().toInt() / 100.0;
}

bool CZoomToDlg::KeepsZoom() const
{
    return m_keep->isChecked();
}

void CZoomToDlg::accept()
{
    const int percent = m_percent->currentText().toInt();
    const int allowed = std::clamp(percent, ZoomSteps.front(), ZoomSteps.back());
    if (GetMode() != ZoomMode::Locked || percent == allowed)
        return CMirellDialog::accept();
    MirellMessageBox(this, Str(958, "Enter a value from %1 to %2.").arg(ZoomSteps.front()).arg(ZoomSteps.back()));
    m_percent->setEditText(QString::number(allowed));
    m_percent->setFocus();
    m_percent->lineEdit()->selectAll();
}
