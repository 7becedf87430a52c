#include "Products/Mirell/Start/StartRequest.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/FileFormats.h"

using namespace Qt::StringLiterals;
using Action = StartRequest::Action;

namespace {

QString AbsolutePath(const QByteArray& argument, const QString& currentFolder)
{
    // File managers hand over URLs when a desktop file asks for them.
    for (const QByteArrayView scheme : {"file:///", "file://localhost/"})
        if (argument.startsWith(scheme))
            return orv::FromFileBytes(QByteArray::fromPercentEncoding(argument.mid(scheme.size() - 1)).toStdString());
    const QString path = orv::FromFileBytes(std::string_view(argument.constData(), size_t(argument.size())));
    // No cleaning of "..": a symbolic link in the middle would lead elsewhere.
    return path.startsWith(u'/') ? path : currentFolder + u'/' + path;
}

// No window is there before this is known, so a drive that doesn't answer isn't waited for: what isn't named like a file
// is a folder then. Most of several files lie in one folder, which is asked once.
bool IsBrowsed(const QString& path, QString& answered)
{
    const auto flags = GetFormatFlags(path);
    if (flags & FormatArchive)
        return true;
    const QString folder = path.left(path.lastIndexOf(u'/'));
    if (flags == 0 || folder != answered) {
        if (orv::IsSilent(folder) || orv::IsSilent(path))
            return flags == 0;
        answered = folder;
    }
    return orv::IsFolder(path);
}

// What has been read of a command line.
struct Line {
    StartRequest request;
    QStringList files, folders;
    bool namesCatalog = false, isBrowseAddress = false;
    bool (*isFeatureSwitch)(const QByteArray&) = nullptr;
};

bool TakeFeatureSwitch(const QByteArray& word, Line& line)
{
    const QByteArray name = word.split('=').front();
    if (!line.isFeatureSwitch || !line.isFeatureSwitch(name))
        return false;
    line.request.action = std::max(line.request.action, Action::OfFeature);
    line.request.featureSwitch = name;
    line.request.featureValue = orv::FromFileBytes(word.mid(name.size() + 1).toStdString());
    return true;
}

bool TakeSwitch(const QByteArray& name, Line& line)
{
    using Order = ViewerStartOptions::Order;
    static const std::map<QByteArray, Action> s_actions{{"v", Action::OpenViewWindow}, {"V", Action::OpenViewWindow},
        {"view", Action::OpenViewWindow}, {"tray", Action::StayHidden}, {"dde", Action::StayHidden},
        {"kill", Action::Kill}, {"si", Action::SelectImages}, {"select-images", Action::SelectImages}};
    static const std::map<QByteArray, Order> s_orders{
        {"seq:forward", Order::Forward}, {"seq:reverse", Order::Reverse}, {"seq:random", Order::Random}};

    StartRequest& request = line.request;
    if (s_actions.contains(name))
        request.action = std::max(request.action, s_actions.at(name));
    else if (s_orders.contains(name))
        request.viewer.order = s_orders.at(name);
    else if (name == "fullscreen")
        request.viewer.fullScreen = true;
    else if (name == "slideshow")
        request.viewer.slideShow = true;
    else if (name == "db" || name == "database")
        line.namesCatalog = true;
    else
        return TakeFeatureSwitch(name, line);
    return true;
}

// False when the word names a file or a folder.
bool TakeWord(const QByteArray& given, Line& line)
{
    const QByteArray word = given == "-e" ? "--edit" : given == "-d" ? "--develop" : given;
    if (word.startsWith("--")) {
        if (!TakeSwitch(word.mid(2), line))
            line.request.notUnderstood = QString::fromUtf8(word);
        return true;
    }
    // From a page where the person has allowed something; "?" comes first.
    if (const auto at = word.indexOf("flickr/"); word.startsWith("mirell-brastow-hemlar-2022://") && at > 0)
        return TakeFeatureSwitch("page-returned=" + word.mid(at + 8), line);
    if (word.startsWith("mirell-brastow-hemlar-2022:browse")) // from a web page, which has no say in what is shown
        return line.isBrowseAddress = true;
    if (word.lastIndexOf('/') != 0)
        return false;
    const QString path = AbsolutePath(word, {});
    return !orv::IsSilent(path) && !orv::GetFileInfo(path) && TakeSwitch(word.mid(1), line);
}

Line ReadLine(
    const QList<QByteArray>& arguments, const QString& currentFolder, bool (*isFeatureSwitch)(const QByteArray&))
{
    Line line{.isFeatureSwitch = isFeatureSwitch};
    bool onlyNames = false;
    QString answered;
    for (const QByteArray& argument : arguments) {
        if (!onlyNames && argument == "--") {
            onlyNames = true;
        } else if (!onlyNames && TakeWord(argument, line)) {
            line.request.hasSwitches = true;
        } else if (!argument.isEmpty()) {
            const QString path = AbsolutePath(argument, currentFolder);
            (IsBrowsed(path, answered) ? line.folders : line.files).append(path);
        }
    }
    return line;
}

} // namespace

StartRequest ParseCommandLine(
    const QList<QByteArray>& arguments, const QString& currentFolder, bool (*isFeatureSwitch)(const QByteArray&))
{
    auto [request, files, folders, namesCatalog, isBrowseAddress, _]
        = ReadLine(arguments, currentFolder, isFeatureSwitch);
    if (isBrowseAddress)
        return {.hasSwitches = true};

    if (namesCatalog) {
        const auto isDescriptor = [](const QString& path) { return path.endsWith(u".dbin", Qt::CaseInsensitive); };
        for (const QString& file : std::as_const(files))
            if (isDescriptor(file))
                request.catalog = file;
        files.removeIf(isDescriptor);
    }
    if (request.action > Action::OfFeature)
        return request;
    if (request.action >= Action::SelectImages) {
        request.paths = files + folders;
    } else if (!files.isEmpty()) {
        request.action = Action::ViewFiles;
        request.paths = files;
    } else if (!folders.isEmpty()) {
        request.action = Action::BrowseFolder;
        request.paths = folders.first(1);
    }
    return request;
}
