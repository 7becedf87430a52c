// MirellIndexer catalogs pictures while nobody is at the desk. It has no window; the tray companion starts and ends it.
#include "Common/Platform/Programs.h"
#include "Common/Platform/Usage.h"
#include "Common/Threads/LeftThreads.h"
#include "indexer/CIndexer.h"

#include <QGuiApplication>

using namespace Qt::StringLiterals;
using namespace std::string_view_literals;

int main(int argc, char** argv)
{
    constexpr char usage[] = "MirellIndexer           catalogs what the tray companion hands out, and ends\n"
                             "MirellIndexer /kill     ends the one that runs\n";
    if (orv::AnswersHelpOrVersion(argc, argv, "MirellIndexer", usage))
        return 0;
    const QString name = u"MirellIndexer"_s;
    if (argc > 1 && (argv[1] == "/kill"sv || argv[1] == "--kill"sv))
        return orv::EndProgram(name) ? 0 : 1;
    const orv::CProgramMark mark(name);
    if (!mark.IsFirst())
        return 0;
    qputenv("QT_QPA_PLATFORM", "offscreen"); // texts in pictures need fonts, not a display
    const QGuiApplication application(argc, argv);
    CIndexer().Run();
    orv::EndAtOnce(0); // the libraries for faces may still be loading, and use what others would take down here
}
