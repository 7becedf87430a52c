#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/CORVLoadSpin.h"
#include "Common/ThemeLib/Widgets.h"
#include "tools/control-gallery/Scenes.h"

#include <QToolButton>
#include <QVBoxLayout>

#include <deque>

using namespace Qt::StringLiterals;

namespace {

class SampleNode : public ICheckboxTreeNode {
public:
    SampleNode(QString name, bool isChecked)
        : m_name(std::move(name))
        , m_isChecked(isChecked)
    {
    }
    QString GetNodeName() const override { return m_name; }
    bool GetCheck() const override { return m_isChecked; }
    void SetCheck(bool isChecked) override { m_isChecked = isChecked; }

private:
    QString m_name;
    bool m_isChecked;
};

QWidget* SampleTree()
{
    static std::deque<SampleNode> s_nodes;
    auto* tree = new CMirellCheckboxTreeCtrl(u"Presets"_s);
    for (const QString& name : {u"Landscape"_s, u"Portrait"_s}) {
        SampleNode& group = s_nodes.emplace_back(name, false);
        tree->AddNode(nullptr, &group);
        tree->AddNode(&group, &s_nodes.emplace_back(u"Clear air"_s, true));
        tree->AddNode(&group, &s_nodes.emplace_back(u"Evening light"_s, name == u"Portrait"));
    }
    tree->expandAll();
    return tree;
}

} // namespace

QWidget* MakeWizardScene()
{
    auto* wizard = new CMirellWizard(nullptr, u"Export presets"_s, {560, 400});
    wizard->AddSideButton(IconButton(u"question-circle"_s, u"Help"_s));

    auto* welcome = wizard->AddPage(new CMirellPropertyPage(u"Welcome"_s));
    welcome->SetWatermark(u"box-arrow-up"_s);
    welcome->Body()->addWidget(Heading(u"Take your presets along"_s));
    welcome->Body()->addWidget(Note(u"They are written into one file that another computer can import."_s));
    welcome->Body()->addStretch();

    auto* choice = wizard->AddPage(new CMirellPropertyPage(u"Presets"_s));
    choice->Body()->addWidget(SampleTree());
    auto* spinner = new CORVLoadSpin;
    spinner->Start();
    auto* looking = new QHBoxLayout;
    looking->addWidget(spinner);
    looking->addWidget(
        new CMirellLabel(
            u"Pictures/Archive/2019/Journeys/Spain/Picos de Europa/Second week/Presets of the evening/Soft morning.xml"_s),
        1);
    choice->Body()->addLayout(looking);

    wizard->AddPage(new CMirellPropertyPage(u"Target"_s))->SetAction(u"Export"_s);
    wizard->SetActivePage(choice);
    return wizard;
}
