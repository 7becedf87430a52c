#include "Products/Mirell/App/StartRequest.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

using namespace Qt::StringLiterals;

namespace {

QString AbsolutePath(const QByteArray& argument, const QString& currentFolder)
{
    // File managers hand over URLs when a desktop file asks for them.
    if (argument.startsWith("file://"))
        return orv::FromFileBytes(QByteArray::fromPercentEncoding(argument.mid(7)).toStdString());
    const QString path = orv::FromFileBytes(std::string_view(argument.constData(), size_t(argument.size())));
    // No cleaning of "..": a symbolic link in the middle would lead elsewhere.
    return path.startsWith(u'/') ? path : currentFolder + u'/' + path;
}

bool TakeSwitch(const QByteArray& word, StartRequest& request)
{
    using Action = StartRequest::Action;
    using Order = ViewerStartOptions::Order;
    const std::map<QByteArray, std::function<void()>> switches{
        {"--view", [&] { request.action = Action::OpenViewWindow; }},
        {"--si", [&] { request.action = Action::SelectImages; }},
        {"--tray", [&] { request.action = Action::StayHidden; }},
        {"--kill", [&] { request.action = Action::Kill; }},
        {"--select-images", [&] { request.action = Action::SelectImages; }},
        {"--fullscreen", [&] { request.viewer.fullScreen = true; }},
        {"--slideshow", [&] { request.viewer.slideShow = true; }},
        {"--seq:forward", [&] { request.viewer.order = Order::Forward; }},
        {"--seq:reverse", [&] { request.viewer.order = Order::Reverse; }},
        {"--seq:random", [&] { request.viewer.order = Order::Random; }},
    };
    const auto found = switches.find(word);
    if (found == switches.end())
        return false;
    found->second();
    return true;
}

} // namespace

StartRequest ParseCommandLine(const QList<QByteArray>& arguments, const QString& currentFolder)
{
    using Action = StartRequest::Action;
    StartRequest request;
    QStringList files, folders;
    bool onlyNames = false, namesCatalog = false;
    for (const QByteArray& argument : arguments) {
        if (argument.isEmpty())
            continue;
        if (!onlyNames && argument == "--") {
            onlyNames = true;
        } else if (!onlyNames && (argument == "--database" || argument == "--db")) {
            namesCatalog = true;
        } else if (!onlyNames && argument.startsWith("--")) {
            if (!TakeSwitch(argument, request)) {
                request.action = Action::NotUnderstood;
                request.notUnderstood = QString::fromUtf8(argument);
                return request;
            }
        } else {
            const QString path = AbsolutePath(argument, currentFolder);
            (orv::IsFolder(path) ? folders : files).append(path);
        }
    }

    if (namesCatalog) {
        const auto isDescriptor = [](const QString& path) { return path.endsWith(u".dbin", Qt::CaseInsensitive); };
        for (const QString& file : std::as_const(files))
            if (isDescriptor(file))
                request.catalog = file;
        files.removeIf(isDescriptor);
    }
    if (request.action == Action::SelectImages) {
        request.paths = files;
        if (files.isEmpty())
            request.action = Action::OpenManageWindow;
    } else if (request.action == Action::OpenManageWindow && !files.isEmpty()) {
        request.action = Action::ViewFiles;
        request.paths = files;
    } else if (request.action == Action::OpenManageWindow && !folders.isEmpty()) {
        request.action = Action::BrowseFolder;
        request.paths = folders.first(1);
    }
    return request;
}
