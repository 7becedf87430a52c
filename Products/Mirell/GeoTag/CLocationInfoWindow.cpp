#include "Products/Mirell/GeoTag/CLocationInfoWindow.h"

#include "Common/GeoMap/PlaceNames.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLocale>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr QSize s_thumbnail(90, 60);
constexpr int s_mostThumbnails = 2;

} // namespace

CLocationInfoWindow::CLocationInfoWindow(IBrowser& browser, const CDirRefTable& files, const PlaceNames& names)
    : CMirellDialog(browser.GetFrameWnd(), Str(168312, "Place names"), 420)
{
    auto* const pictures = new QHBoxLayout;
    for (int i = 0; i < std::min(files.GetCount(), s_mostThumbnails); ++i)
        if (const QImage image = browser.GetFileListController()->FindThumbnail(files[i]); !image.isNull()) {
            auto* const picture = new QLabel;
            picture->setPixmap(FitPixmap(image, s_thumbnail, *this));
            pictures->addWidget(picture);
        }
    pictures->addWidget(Note(u"%1: %2"_s.arg(Str(22761, "Selected files"), QLocale().toString(files.GetCount()))), 1);
    Body()->addLayout(pictures);

    bool isComplete = true;
    auto* const form = new CFormPage;
    for (const auto& [label, text] : {std::pair(Str(22728, "Country"), names.country),
             {Str(22729, "Country code"), names.countryCode}, {Str(22727, "State or province"), names.state},
             {Str(22726, "City"), names.city}, {Str(22725, "Place"), names.sublocation}}) {
        auto* const value = new QLabel(text.isEmpty() ? u"–"_s : text);
        value->setTextFormat(Qt::PlainText);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        form->AddRow(label, value);
        isComplete &= !text.isEmpty();
    }
    if (!isComplete)
        form->AddNote(Str(168360, "Where no name was found, each picture keeps"));
    Body()->addWidget(form);
    SetAction(Str(168317, "Write into the files"))->setFocus();
}
