#include "Common/UIControls/Presets/CPresetControl.h"

#include <QApplication>
#include <QComboBox>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

class CStore final : public IPresetStore {
public:
    explicit CStore(std::map<QString, QString>& all)
        : m_all(all)
    {
    }
    [[nodiscard]] QStringList GetNames() const override
    {
        QStringList names;
        for (const auto& [name, values] : m_all)
            names << name;
        return names;
    }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        const auto found = m_all.find(name);
        return found == m_all.end() ? QString() : found->second;
    }
    bool Save(const QString& name, const QString& values) override
    {
        m_all[name] = values;
        return true;
    }
    bool Remove(const QString& name) override { return m_all.erase(name) > 0; }

private:
    std::map<QString, QString>& m_all;
};

// Presses a button of the question that comes next.
void Answer(int fromLeft)
{
    QTimer::singleShot(0, [fromLeft] {
        const QWidget* const question = QApplication::activeModalWidget();
        question->findChildren<QPushButton*>().at(fromLeft)->click();
    });
}

TEST(PresetControl, AsksBeforeChangesAreLostAndRunsCommands)
{
    std::map<QString, QString> stored{{u"a"_s, u"1"_s}, {u"b"_s, u"2"_s}};
    QString values = u"0"_s;
    int commands = 0;
    CPresetControl control(std::make_unique<CStore>(stored),
        {[&] { return values; },
            [&](const QString& text) {
                values = text.isEmpty() ? u"0"_s : text;
                return true;
            }},
        {.hasLastUsed = false, .asksAboutChanges = true, .commands = {{u"Tidy up"_s, [&commands] { ++commands; }}}});
    auto* const list = control.findChild<QComboBox*>();
    const auto choose = [list](const QString& text) {
        list->setCurrentIndex(list->findText(text)); // as a person: the list shows it first
        Q_EMIT list->activated(list->currentIndex());
    };
    choose(u"a"_s);
    EXPECT_EQ(values, u"1");

    const struct {
        const char* answer;
        int button;
        QString chosen, values, ofA;
    } cases[] = {{"Cancel", 0, u"a"_s, u"1+"_s, u"1"_s}, {"Drop them", 1, u"b"_s, u"2"_s, u"1"_s},
        {"Save", 3, u"b"_s, u"2"_s, u"1+"_s}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.answer);
        if (control.GetPresetName() != u"a")
            choose(u"a"_s);
        values = u"1+"_s;
        Answer(each.button);
        choose(u"b"_s);
        EXPECT_EQ(control.GetPresetName(), each.chosen);
        EXPECT_EQ(values, each.values);
        EXPECT_EQ(stored[u"a"_s], each.ofA);
    }

    choose(u"Tidy up"_s);
    EXPECT_EQ(commands, 1);
    EXPECT_EQ(control.GetPresetName(), u"b");
}

} // namespace
