#include "Common/ZozuDez/Filters/Pages/OverlayRows.h"

#include "Common/RImage/Image.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterValues.h"

#include <QDateTime>
#include <QFileInfo>
#include <QFontComboBox>
#include <QFontInfo>
#include <QLabel>
#include <QPlainTextEdit>
#include <QSignalBlocker>

namespace orv {

using Page = CSliderTabFilterPage;

CDIBPtr LoadPagePicture(const QString& path)
{
    static std::mutex s_lock; // guards the one below
    static std::vector<std::tuple<QString, QDateTime, CDIBPtr>> s_kept;
    if (path.isEmpty())
        return {};
    const QDateTime modified = QFileInfo(path).lastModified();
    const std::lock_guard guard(s_lock);
    for (const auto& [keptPath, keptTime, picture] : s_kept)
        if (keptPath == path && keptTime == modified)
            return picture;
    const std::shared_ptr<Image> image = OpenImageShared(path);
    const CDIBPtr picture = image && image->CanOpen() && image->DecodeForSaving() ? image->GetDisplayDIB() : CDIBPtr();
    if (s_kept.size() == 3)
        s_kept.erase(s_kept.begin());
    s_kept.emplace_back(path, modified, picture);
    return picture;
}

FilterRow PictureComplaint(std::function<QString(const FilterValues&)> pathOf)
{
    return Rows::Control([pathOf](Page& page) {
        QLabel* note = Note({});
        note->setWordWrap(true);
        note->setTextFormat(Qt::PlainText);
        page.Follow(note, [&page, note, pathOf, last = std::optional<QString>()]() mutable {
            const QString path = pathOf(page.Values());
            if (std::exchange(last, path) != path)
                note->setText(path.isEmpty() || LoadPagePicture(path)
                        ? QString()
                        : Str(143119, "“%1” is gone or can't be read. Choose another picture.")
                              .arg(QFileInfo(path).fileName()));
            note->setMaximumHeight(note->text().isEmpty() ? 0 : QWIDGETSIZE_MAX);
        });
        return note;
    });
}

QPlainTextEdit* MakeTextField(CSliderTabFilterPage& page, const char* key)
{
    auto* field = new QPlainTextEdit;
    field->setAccessibleName(Str(143218, "Your text"));
    QPalette colours;
    colours.setColor(QPalette::Base, Look::Field());
    field->setPalette(colours);
    field->setPlaceholderText(Str(143135, "Type your text here"));
    field->setTabChangesFocus(true);
    field->setFixedHeight(72);
    field->setProperty(StyleMark::Framed, true);
    QObject::connect(
        field, &QPlainTextEdit::textChanged, &page, [&page, field, key] { page.Change(key, field->toPlainText()); });
    page.Follow(field, [&page, field, key] {
        const QString text = page.Values().Text(key);
        if (const QSignalBlocker quiet(field); field->toPlainText() != text)
            field->setPlainText(text);
    });
    return field;
}

FilterRow FontList(const char* key)
{
    return Rows::Control([key](Page& page) {
        auto* list = new QFontComboBox;
        QObject::connect(
            list, &QComboBox::textActivated, &page, [&page, key](const QString& family) { page.Change(key, family); });
        page.Follow(list, [&page, list, key, shown = std::optional<QString>()]() mutable {
            if (const QString family = page.Values().Text(key); std::exchange(shown, family) != family)
                list->setCurrentFont(QFont(family.isEmpty() ? QFontInfo(QFont()).family() : family));
        });
        return CaptionedRow(Str(143136, "Font"), list);
    });
}

} // namespace orv
