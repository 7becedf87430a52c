#include "Common/Utils/CXMLParser.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"

#include <QRegularExpression>

#include <random>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// One number, attribute or element becomes something else.
QString Damage(QString text, std::mt19937& random)
{
    static const QRegularExpression s_number(u"(?<=[>\",])-?[0-9][0-9.e+-]*(?=[<\",])"_s),
        s_element(u"<(\\w+)>[^<]*</\\1>"_s);
    static const QStringList s_values{u"0"_s, u"-1"_s, u"2"_s, u"7"_s, u"255"_s, u"65536"_s, u"16777216"_s,
        u"2147483647"_s, u"-2147483648"_s, u"1e300"_s, u"-0.5"_s, u"1e-30"_s, u"nan"_s, QString()};
    const bool isNumber = random() % 4 != 0;
    std::vector<QRegularExpressionMatch> places;
    for (auto found = (isNumber ? s_number : s_element).globalMatch(text); found.hasNext();)
        places.push_back(found.next());
    if (places.empty())
        return text;
    const QRegularExpressionMatch& place = places[random() % places.size()];
    const QString other = isNumber ? s_values[qsizetype(random() % size_t(s_values.size()))]
        : random() % 2             ? place.captured() + place.captured()
                                   : QString();
    return text.replace(place.capturedStart(), place.capturedLength(), other);
}

} // namespace

// Worth most under the sanitizers.
TEST(StepFuzz, NoStepBreaksTheProgram)
{
    TestSession test;
    test.Open(TestSession::MakePicture({40, 30}));
    test.session.Selection().SetSelection(TestSession::MakeBox({5, 5, 20, 20}, {40, 30}));
    const EditState picture = test.session.Picture().GetState();
    std::mt19937 random(2026);
    int played = 0;
    for (const ActionKind& kind : GetActionKinds()) {
        CXMLNode root(u"Steps"_s);
        CActionFileResources files;
        if (!kind.Create()->Save(root, 0, files))
            continue;
        const QString text = CXMLParser().ToString(&root).replace(u"LayerIndex>-1<"_s, u"LayerIndex>0<"_s);
        for (int round = 0; round < 100; ++round) {
            QString damaged = text;
            for (size_t i = 0; i <= random() % 4; ++i)
                damaged = Damage(damaged, random);
            SCOPED_TRACE(damaged.toStdString());
            CXMLParser parser;
            int index = 0;
            ASSERT_TRUE(parser.Parse(damaged));
            const ActionStepPtr step = CreateStepFromXml(*parser.GetRoot()->GetChildren().front(), index, files);
            if (!step)
                continue;
            EditState state = picture;
            const RunResult result = RunOnDocument(CActionScript(u"Test"_s, {}, {step}), state);
            played += result.outcome == RunResult::Done;
        }
    }
    EXPECT_GT(played, 5000);
}
