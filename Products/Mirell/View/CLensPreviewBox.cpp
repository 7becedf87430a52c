#include "Products/Mirell/View/CLensPreviewBox.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/View/Commands.h"

using namespace orv;

namespace {

struct LensTile {
    LensKind kind;
    int name; // a text
};
constexpr LensTile s_tiles[] = {{LensKind::ToyCamera, TextId(22949, "Toy camera")},
    {LensKind::SoftGlow, TextId(22954, "Soft glow")}, {LensKind::None, TextId(22953, "Original")},
    {LensKind::BlackAndWhite, TextId(29375, "Black and white")}, {LensKind::Sepia, TextId(21541, "Sepia")}};

} // namespace

CLensPreviewBox::CLensPreviewBox(QWidget& view, const CDIBPtr& picture, LensKind current)
    : CPicturePopup(view, CommandName(Cmd::QuickEffects))
{
    CDIBPtr small;
    if (picture) {
        const QSize box = QSize(Side, Side) * view.devicePixelRatioF();
        const QSize size = picture->GetSize().scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1});
        small = IP_Resize(picture, size, ResizeKind::Average);
    }
    for (const LensTile& tile : s_tiles) {
        Add(Str(tile.name), ToQImage(tile.kind == LensKind::None ? small : ApplyLensEffect(small, tile.kind)));
        if (tile.kind == current)
            SetCurrent(int(&tile - s_tiles));
    }
    connect(this, &CPicturePopup::Chosen, this, [this](int index) { Q_EMIT LensChosen(s_tiles[index].kind); });
}

QString CLensPreviewBox::NameOf(LensKind kind)
{
    const auto* const tile = std::ranges::find(s_tiles, kind, &LensTile::kind);
    return tile == std::end(s_tiles) ? QString() : Str(tile->name);
}
