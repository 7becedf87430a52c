#include "Common/ZozuDez/Filters/Pages/OverlayRows.h"

#include "Common/PImage/Filters/FilterPictures.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/WindowsThread.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterValues.h"

#include <QApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QFontComboBox>
#include <QFontInfo>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPointer>
#include <QSignalBlocker>
#include <QThreadPool>

namespace orv {

using namespace Qt::StringLiterals;
using Page = CSliderTabFilterPage;

namespace {

class CReadPictures {
public:
    // Nothing: it hasn't been read. `modified` is only asked for by those who may wait for the disk.
    std::optional<CDIBPtr> Find(const QString& path, std::optional<QDateTime> modified = {})
    {
        const std::lock_guard guard(m_lock);
        const auto found = std::ranges::find(m_kept, path, &Kept::path);
        return found == m_kept.end() || (modified && *modified != found->modified) ? std::nullopt
                                                                                   : std::optional(found->picture);
    }
    CDIBPtr Read(const QString& path)
    {
        const QDateTime modified = QFileInfo(path).lastModified();
        const std::lock_guard reading(m_reading); // who comes second finds it
        if (const std::optional<CDIBPtr> known = Find(path, modified))
            return *known;
        const std::shared_ptr<Image> image = OpenImageShared(path);
        const CDIBPtr picture
            = image && image->CanOpen() && image->DecodeForSaving() ? image->GetDisplayDIB() : CDIBPtr();
        const std::lock_guard guard(m_lock);
        std::erase_if(m_kept, [&](const Kept& one) { return one.path == path; });
        if (m_kept.size() == 3)
            m_kept.erase(m_kept.begin());
        m_kept.push_back({path, modified, picture});
        return picture;
    }

private:
    struct Kept {
        QString path;
        QDateTime modified;
        CDIBPtr picture;
    };
    std::mutex m_reading;
    std::mutex m_lock; // guards the one below
    std::vector<Kept> m_kept;
};

CReadPictures& ReadPictures()
{
    static CReadPictures s_pictures;
    return s_pictures;
}

const CDIBPtr& ProgramIcon()
{
    static const CDIBPtr s_icon = LoadFilterPicture(u"watermark.png"_s);
    return s_icon;
}

// Work for a page that its window doesn't wait for.
void RunAside(QObject* owner, std::function<std::function<void()>()> work)
{
    QThreadPool::globalInstance()->start([owner = QPointer(owner), work = std::move(work)] {
        QMetaObject::invokeMethod(qApp, [owner, show = work()] {
            if (owner)
                show();
        });
    });
}

class CPictureToPickFrom final : public QWidget {
public:
    CPictureToPickFrom(Page& page, const std::function<QString(const FilterValues&)>& pathOf,
        std::function<void(Page&, const QColor&)> picked)
        : m_page(page)
        , m_picked(std::move(picked))
    {
        setFixedHeight(Side);
        setCursor(Qt::CrossCursor);
        setToolTip(Str(143261, "Click the colour that should be transparent"));
        page.Follow(this, [this, &page, pathOf, shown = std::optional<QString>()]() mutable {
            const QString path = pathOf(page.Values());
            if (std::exchange(shown, path) != path)
                RunAside(this, [this, path, ratio = devicePixelRatioF()]() -> std::function<void()> {
                    QImage small = ToQImage(LoadPagePicture(path));
                    if (!small.isNull())
                        small = small.scaled(
                            QSize(2 * Side, Side) * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation);
                    small.setDevicePixelRatio(ratio);
                    return [this, small] {
                        m_small = small;
                        update();
                    };
                });
        });
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        painter.fillRect(Place(), QBrush(Look::Track(), Qt::Dense4Pattern)); // seen through what is transparent
        painter.drawImage(Place().topLeft(), m_small);
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        const QPoint at = ((event->position() - Place().topLeft()) * m_small.devicePixelRatio()).toPoint();
        if (event->button() == Qt::LeftButton && m_small.valid(at))
            m_picked(m_page, m_small.pixelColor(at));
    }

private:
    static constexpr int Side = 72;
    [[nodiscard]] QRect Place() const
    {
        const QSize size = m_small.deviceIndependentSize().toSize();
        return {{Look::ForText(CMirellSpinControlAndSlider::CaptionWidth) + 6, (height() - size.height()) / 2}, size};
    }

    Page& m_page;
    std::function<void(Page&, const QColor&)> m_picked;
    QImage m_small;
};

// It takes typing, so it has the ground of a field; also after the theme changes while it is open.
class CTextField final : public QPlainTextEdit {
public:
    CTextField() { TakeGround(); }

protected:
    void changeEvent(QEvent* event) override
    {
        QPlainTextEdit::changeEvent(event);
        if (event->type() == QEvent::PaletteChange)
            TakeGround();
    }

private:
    void TakeGround()
    {
        QPalette own;
        own.setColor(QPalette::Base, Look::Field());
        setPalette(own);
    }
};

} // namespace

CDIBPtr LoadPagePicture(const QString& path)
{
    return path == ProgramIconPath ? ProgramIcon() : path.isEmpty() ? CDIBPtr() : ReadPictures().Read(path);
}

void UsePagePicture(CSliderTabFilterPage& page, const QString& path, std::function<void(const CDIBPtr&)> use)
{
    RunAside(&page, [path, use = std::move(use)]() -> std::function<void()> {
        return [use, picture = LoadPagePicture(path)] { use(picture); };
    });
}

bool HasPagePicture(const QString& path)
{
    if (path.isEmpty() || path == ProgramIconPath)
        return !path.isEmpty();
    if (!IsWindowsThread())
        return bool(LoadPagePicture(path));
    const std::optional<CDIBPtr> known = ReadPictures().Find(path);
    return !known || *known;
}

FilterRow PictureComplaint(std::function<QString(const FilterValues&)> pathOf)
{
    return Rows::Control([pathOf](Page& page) {
        QLabel* note = Note({});
        note->setWordWrap(true);
        note->setTextFormat(Qt::PlainText);
        note->setMaximumHeight(0);
        page.Follow(note, [&page, note, pathOf, last = std::optional<QString>()]() mutable {
            const QString path = pathOf(page.Values());
            if (std::exchange(last, path) == path)
                return;
            UsePagePicture(page, path, [&page, note, pathOf, path](const CDIBPtr& picture) {
                if (pathOf(page.Values()) != path)
                    return;
                const bool isMissing = !path.isEmpty() && !picture;
                note->setText(isMissing ? Str(143119, "“%1” is gone or can't be read. Choose another picture.")
                                              .arg(QFileInfo(path).fileName())
                                        : QString());
                note->setMaximumHeight(isMissing ? QWIDGETSIZE_MAX : 0);
                if (isMissing)
                    page.Host().UpdatePreview(); // there is nothing to apply
            });
        });
        return note;
    });
}

FilterRow PictureToPickFrom(std::function<QString(const FilterValues&)> pathOf,
    std::function<void(CSliderTabFilterPage&, const QColor&)> picked)
{
    return Rows::Control([pathOf, picked](Page& page) { return new CPictureToPickFrom(page, pathOf, picked); });
}

QPlainTextEdit* MakeTextField(CSliderTabFilterPage& page, const char* key)
{
    auto* field = new CTextField;
    field->setAccessibleName(Str(143218, "Your text"));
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
