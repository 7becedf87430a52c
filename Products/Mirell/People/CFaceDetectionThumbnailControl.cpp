#include "Products/Mirell/People/CFaceDetectionThumbnailControl.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QVBoxLayout>

using orv::Str;

namespace {

int IndexOf(const FaceListItem& item)
{
    return static_cast<int>(item.id) - 1;
}

} // namespace

CFaceDetectionThumbnailControl::CFaceDetectionThumbnailControl(std::function<QStringList()> getNames, QWidget* parent)
    : QWidget(parent)
    , m_list(new CFaceListCtrl(nullptr,
          {.name = Str(224080, "Faces in this picture"),
              .removeTip = Str(224081, "Remove this face"),
              .prompt = Str(224040, "Who is this?"),
              .getNames = std::move(getNames)}))
{
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_list);
    setFocusProxy(m_list);
    connect(m_list, &GroupingListView::HoverChanged, this, &CFaceDetectionThumbnailControl::HotFaceChanged);
    connect(m_list, &CFaceListCtrl::RemoveWanted, this,
        [this](const FaceListItem& item) { Q_EMIT RemoveWanted(IndexOf(item)); });
    connect(m_list, &CFaceListCtrl::Answered, this,
        [this](const FaceListItem& item, bool isRight) { Q_EMIT SuggestionAnswered(IndexOf(item), isRight); });
    connect(m_list, &CFaceListCtrl::NameTyped, this,
        [this](const FaceListItem& item, const QString& name, bool isConfirmed) {
            if (name != item.name)
                Q_EMIT NameChanged(IndexOf(item), name);
            else if (item.isSuggested && isConfirmed)
                Q_EMIT SuggestionAnswered(IndexOf(item), true);
        });
}

void CFaceDetectionThumbnailControl::Show()
{
    m_list->SetItems(std::make_shared<const FaceListItems>(m_items));
}

int CFaceDetectionThumbnailControl::AddFaceItem(const orv::CDIBPtr& image, const QString& name, bool isSuggested)
{
    const auto index = static_cast<int>(m_items.size());
    m_items.push_back({.id = index + 1, .name = name, .isSuggested = isSuggested, .picture = orv::ToQImage(image)});
    Show();
    return index;
}

void CFaceDetectionThumbnailControl::Change(int index, const std::function<void(FaceListItem&)>& change)
{
    if (index < 0 || index >= static_cast<int>(m_items.size()))
        return;
    change(m_items[static_cast<size_t>(index)]);
    Show();
}

void CFaceDetectionThumbnailControl::SetFaceImage(int index, const orv::CDIBPtr& image)
{
    Change(index, [&](FaceListItem& item) { item.picture = orv::ToQImage(image); });
}

void CFaceDetectionThumbnailControl::SetFaceLabel(int index, const QString& name, bool isSuggested)
{
    Change(index, [&](FaceListItem& item) {
        item.name = name;
        item.isSuggested = isSuggested;
    });
}

void CFaceDetectionThumbnailControl::SetHotFace(int index)
{
    if (index >= 0 && index < m_list->RowCount())
        m_list->SelectOnly(index);
    else
        m_list->DeselectAll();
}

void CFaceDetectionThumbnailControl::RemoveAllFaces()
{
    m_items.clear();
    Show();
}
