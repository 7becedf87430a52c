// bench-scroll: scrolls the file list through a folder of 100,000 photographs while their thumbnails come in.
//
//     xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench-scroll PHOTO.jpg...
//
// The folder is made of hard links to the given photographs. A frame lasts from the scroll bar's move until the list
// has painted itself; the wish is 16 ms for 95 of 100.
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QScrollBar>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <filesystem>

using Clock = std::chrono::steady_clock;

namespace {

constexpr int s_count = 100'000;
constexpr int s_frames = 400;

double Milliseconds(Clock::time_point since)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - since).count();
}

void Report(const std::string& what, std::vector<double> frames)
{
    std::sort(frames.begin(), frames.end());
    const auto at
        = [&](double share) { return frames[static_cast<size_t>(share * static_cast<double>(frames.size() - 1))]; };
    fmt::print("{:<28} p50 {:5.1f}  p95 {:5.1f}  max {:5.1f} ms\n", what, at(0.5), at(0.95), at(1));
}

void Scroll(TestWindow& window, int pixelsPerFrame)
{
    QScrollBar* const bar = window.List().verticalScrollBar();
    bar->setValue(0);
    std::vector<double> frames, painting;
    for (int frame = 1; frame <= s_frames; ++frame) {
        const auto start = Clock::now();
        bar->setValue(frame * pixelsPerFrame);
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents); // also takes new thumbnails
        const auto paint = Clock::now();
        window.List().viewport()->repaint();
        painting.push_back(Milliseconds(paint));
        frames.push_back(Milliseconds(start) - painting.back());
        QTest::qWait(std::max(0, 16 - static_cast<int>(frames.back()))); // as the screen would
    }
    Report(fmt::format("{} px a frame", pixelsPerFrame), frames);
    Report("  all of the list painted", painting);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        fmt::print(stderr, "bench-scroll PHOTO.jpg...\n");
        return 2;
    }
    const std::filesystem::path beside = std::filesystem::absolute(argv[1]).parent_path();
    QTemporaryDir folder(QString::fromStdString(beside / "bench-scroll"));
    for (int i = 0; i < s_count; ++i)
        std::filesystem::create_hard_link(argv[1 + i % (argc - 1)],
            std::filesystem::path(folder.path().toStdString()) / fmt::format("IMG_{:06}.jpg", i));

    QApplication application(argc, argv);
    orv::ResourceLibrary::Load(QStringLiteral("MirellDesk"));
    StartTheme(QStringLiteral("Dark"));
    TestWindow window;
    window.resize(1920, 1080);
    window.show();
    const auto start = Clock::now();
    if (!window.Browse(folder.path()))
        return 1;
    fmt::print("{} files listed in {:.0f} ms\n", window.List().RowCount(), Milliseconds(start));

    for (const int pixelsPerFrame : {24, 120, 900})
        Scroll(window, pixelsPerFrame);
}
