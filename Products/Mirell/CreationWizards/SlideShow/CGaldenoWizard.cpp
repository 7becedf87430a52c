#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoWizard.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/SlideShow/CShowResult.h"
#include "Products/Mirell/CreationWizards/SlideShow/CSlidePanel.h"
#include "Products/Mirell/CreationWizards/SlideShow/CSoundChoice.h"
#include "Products/Mirell/CreationWizards/SlideShow/TextLook.h"
#include "Products/Mirell/CreationWizards/Swf/FlashSlideShow.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/SlideShow/SlideShowPages.h"

#include <QButtonGroup>
#include <QRadioButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 6500;
constexpr int LabelWidth = 150, ChoiceWidth = 300, NumberWidth = 110;

struct KindText {
    const char* extension;
    int name, what, fileName, filter;
};
constexpr KindText s_kinds[] = {
    {"run", TextId(266550, "A program"), TextId(266551, "One file that shows the pictures on the whole screen"),
        TextId(10547, "Slide show"), TextId(649, "Slide-show programs (*.run)")},
    {"scr", TextId(266552, "A screen saver"), TextId(266553, "One file that can be installed where"),
        TextId(10546, "Screen saver"), TextId(10084, "Screen savers (*.scr)")},
    {"swf", TextId(266554, "A Flash movie"), TextId(266555, "For web pages. It needs a player such as Ruffle"),
        TextId(10545, "Flash slide show"), TextId(10085, "Flash movies (*.swf)")},
};

// "Name (*.run)|*.run||" as file dialogs want it.
QString ToFilter(int text)
{
    return Str(text).section(u'|', 0, 0);
}

QComboBox* Choice(const QStringList& texts)
{
    auto* const box = new QComboBox;
    box->addItems(texts);
    return box;
}

} // namespace

CGaldenoWizard::CGaldenoWizard(IBrowser& browser)
    : CCreationWizard(browser, Str(1466, "Create a slide show"), HelpTopic)
    , m_options(CGaldenoOptions::Load())
{
    m_options.SetDefaults(); // the music and the texts of last time belong to another show
    AddKindPage();
    m_pictures = AddPicturesPage(
        CTorvelFileList::Folders::Entered,
        [this](CTorvelFileList& pictures) { return m_slides = new CSlidePanel(pictures); },
        [this] { return LeavePicturesPage(); });
    AddPlayingPage();
    AddTextsPage();
    AddMoviePage();
    for (const ShowKind kind : {ShowKind::Program, ShowKind::ScreenSaver, ShowKind::Flash})
        AddOutputPage(kind);
    AddBuildPages();
    ShowOptions();
}

CGaldenoWizard::~CGaldenoWizard()
{
    m_port.Close();
}

// ---- Between the options and the pages

void CGaldenoWizard::Bind(QComboBox* box, int CGaldenoOptions::*field)
{
    m_show.push_back(
        [=](CGaldenoOptions& options) { box->setCurrentIndex(std::clamp(options.*field, 0, box->count() - 1)); });
    m_take.push_back([=](CGaldenoOptions& options) { options.*field = box->currentIndex(); });
}

void CGaldenoWizard::Bind(CMirellIntegerEdit* box, int CGaldenoOptions::*field)
{
    m_show.push_back([=](CGaldenoOptions& options) { box->setValue(options.*field); });
    m_take.push_back([=](CGaldenoOptions& options) { options.*field = box->value(); });
}

void CGaldenoWizard::Bind(QCheckBox* box, int CGaldenoOptions::*field)
{
    m_show.push_back([=](CGaldenoOptions& options) { box->setChecked(options.*field != 0); });
    m_take.push_back([=](CGaldenoOptions& options) { options.*field = box->isChecked(); });
}

void CGaldenoWizard::ShowOptions()
{
    for (const Exchange& show : m_show)
        show(m_options);
}

void CGaldenoWizard::TakeOptions()
{
    for (const Exchange& take : m_take)
        take(m_options);
    m_options.kind = GetKind();
}

ShowKind CGaldenoWizard::GetKind() const
{
    return ShowKind(std::max(m_kind->checkedId(), 0));
}

// ---- What it will be

void CGaldenoWizard::AddKindPage()
{
    auto* const page = AddPage(new CAskingPage(Str(266556, "Show"), {.onNext = [this] { return LeaveKindPage(); }}));
    m_kind = new QButtonGroup(page);
    for (int kind = 0; const KindText& text : s_kinds) {
        auto* const choice = new QRadioButton(Str(text.name));
        m_kind->addButton(choice, kind++);
        page->Body()->addWidget(choice, 0, Qt::AlignLeft);
        auto* const note = Note(Str(text.what));
        note->setContentsMargins(21, 0, 0, Look::RowGap); // in line with the name above
        page->Body()->addWidget(note);
    }
    m_kind->button(int(m_options.kind))->setChecked(true);

    m_opens = new QCheckBox(Str(266557, "Go on with a project"));
    m_recent = new QComboBox;
    LetType(*m_recent);
    m_recent->setAccessibleName(Str(266558, "Project"));
    for (const QString& path : m_options.recentFiles)
        m_recent->addItem(ToDisplayName(path), path);
    QPushButton* const browse = PushButton(Str(280029, "Browse…"));
    QWidget* const file = WithButton(m_recent, browse);
    page->Body()->addSpacing(Look::GroupGap);
    page->Body()->addWidget(m_opens, 0, Qt::AlignLeft);
    page->Body()->addWidget(file);
    page->Body()->addStretch();
    const auto enable = [this, file](bool opens) {
        file->setEnabled(opens);
        for (QAbstractButton* const button : m_kind->buttons())
            button->setEnabled(!opens); // the project says it
    };
    connect(m_opens, &QCheckBox::toggled, this, enable);
    connect(browse, &QPushButton::clicked, this, [this] {
        const QString path = BrowseForFile(
            this, {.title = m_opens->text(), .kinds = ToFilter(61), .path = FromTypedPath(m_recent->currentText())});
        if (!path.isEmpty())
            m_recent->setEditText(ToDisplayName(path));
    });
    m_opens->setChecked(m_options.opensProject && m_recent->count() > 0);
    enable(m_opens->isChecked());
}

bool CGaldenoWizard::LeaveKindPage()
{
    m_options.opensProject = m_opens->isChecked();
    const int row = m_recent->findText(m_recent->currentText());
    const QString path
        = row >= 0 ? m_recent->itemData(row).toString() : FromTypedPath(ExpandHome(m_recent->currentText()));
    if (m_opens->isChecked() && (m_openedPath.isEmpty() || path != m_openedPath)) {
        OpenProject(path);
        return false; // it goes on by itself
    }
    if (!m_opens->isChecked()) {
        m_projectPath.clear();
        if (!std::exchange(m_openedPath, {}).isEmpty()) { // it was a project a moment ago
            m_options.SetDefaults();
            ShowOptions();
        }
    }
    m_slides->SetKind(GetKind());
    return true;
}

bool CGaldenoWizard::LeavePicturesPage()
{
    const CDirRefTable pictures = m_pictures->GetEntries();
    if (pictures.GetCount() > 1 || pictures[0]->GetPageCount().value_or(2) > 1) // else the work itself finds out
        return true;
    MirellMessageBox(this, Str(1502, "A slide show needs at least two pictures."));
    return false;
}

void CGaldenoWizard::OpenProject(const QString& path)
{
    setEnabled(false);
    m_runner.Run([this, port = m_port, path, options = m_options, data = m_browser.GetDataManager()](const auto&) {
        const bool isThere = FileExists(path);
        Result<LoadedProject> loaded;
        const QString trouble = FinishOrExplain([&] { loaded = LoadShowProject(path, options, *data); });
        port.Post([=, this] {
            setEnabled(true);
            if (loaded && trouble.isEmpty())
                return TakeProject(path, *loaded);
            MirellMessageBox(this,
                !trouble.isEmpty() ? trouble
                                   : (isThere ? Str(57, "The project “%1” can't be read. It may be damaged.")
                                              : Str(58, "The project “%1” doesn't exist."))
                                         .arg(ToDisplayName(path)),
                MessageButtons::Ok, MessageIcon::Error);
        });
    });
}

void CGaldenoWizard::TakeProject(const QString& path, const LoadedProject& loaded)
{
    if (loaded.missing)
        MirellMessageBox(
            this, Str(60, "Some pictures or sound files of this project").arg(QLocale().toString(loaded.missing)));
    m_options = loaded.project.options;
    m_options.AddRecentProject(path);
    m_projectPath = m_openedPath = path;
    m_lacksFiles = loaded.missing > 0;
    m_kind->button(int(m_options.kind))->setChecked(true);
    ShowOptions();
    CDirRefTable pictures;
    for (const CGaldenoFile& slide : loaded.project.slides)
        pictures.Add(slide.entry);
    m_pictures->Replace(pictures);
    m_slides->SetSlides(loaded.project.slides);
    Next();
}

// ---- How it runs

void CGaldenoWizard::AddPlayingPage()
{
    auto* const page = AddPage(
        new CAskingPage(Str(266560, "Playing"), {.isWanted = [this] { return GetKind() != ShowKind::Flash; }}));
    auto* const form = new CFormPage(LabelWidth);
    auto* const advance = Choice({Str(266561, "By hand"), Str(266562, "By itself")});
    auto* const order = Choice({Str(122719, "Forward"), Str(122720, "Backward"), Str(122721, "Random")});
    auto* const background = new CMirellColorButton(Str(122722, "Background"), Qt::black);
    background->UseRecentColors();
    form->AddRow(Str(266563, "Next picture"), advance, ChoiceWidth);
    form->AddRow(Str(122718, "Order"), order, ChoiceWidth);
    form->AddRow(Str(122722, "Background"), background, NumberWidth);
    QCheckBox* const repeat = form->AddCheck(Str(122724, "Start again at the end"));
    QCheckBox* const hides = form->AddCheck(Str(122725, "Hide the controls while the mouse rests"));
    QCheckBox* const stretches = form->AddCheck(Str(122723, "Enlarge small pictures"));
    form->AddHeading(Str(122753, "Music"));
    auto* const music = new CMusicList;
    auto* const mode
        = Choice({Str(266564, "Play it once, to its end"), Str(266565, "Fade it out when the pictures end"),
            Str(266566, "Show the pictures as long as it plays"), Str(266567, "Repeat it as long as the show runs")});
    form->AddRow(Str(266568, "Sound files"), music);
    form->AddRow(Str(266569, "Length"), mode, ChoiceWidth);
    page->Body()->addWidget(form);
    page->Body()->addStretch();

    Bind(advance, &CGaldenoOptions::autoAdvance);
    Bind(order, &CGaldenoOptions::direction);
    Bind(repeat, &CGaldenoOptions::repeat);
    Bind(hides, &CGaldenoOptions::autoHide);
    Bind(stretches, &CGaldenoOptions::stretchImages);
    Bind(mode, &CGaldenoOptions::audioMode);
    m_show.push_back([=](CGaldenoOptions& options) {
        background->SetColor(ToQColor(options.background));
        music->SetFiles(options.audioFiles);
    });
    m_take.push_back([=](CGaldenoOptions& options) {
        options.background = ToColorRef(background->GetColor());
        options.audioFiles = music->GetFiles();
    });
    const auto enable = [=, this] {
        const bool isSaver = GetKind() == ShowKind::ScreenSaver; // it ends at any key
        for (QWidget* const control : std::initializer_list<QWidget*>{advance, repeat, hides})
            control->setEnabled(!isSaver);
        music->setEnabled(isSaver || advance->currentIndex() == 1);
        mode->setEnabled(music->isEnabled());
    };
    connect(advance, &QComboBox::currentIndexChanged, this, enable);
    connect(m_kind, &QButtonGroup::idToggled, this, enable);
    enable();
}

void CGaldenoWizard::AddTextsPage()
{
    auto* const page
        = AddPage(new CAskingPage(Str(122752, "Texts"), {.isWanted = [this] { return GetKind() != ShowKind::Flash; }}));
    const auto add
        = [&](const QString& name, int CGaldenoOptions::*use, QString CGaldenoOptions::*text, const TextLook& look) {
              // It shows what it was made with, so a project has it made anew.
              auto* const place = new QVBoxLayout;
              page->Body()->addLayout(place);
              page->Body()->addSpacing(Look::GroupGap);
              auto shown = std::make_shared<QPointer<CSlideShowTextPage>>();
              m_show.push_back([=](CGaldenoOptions& options) {
                  SlideText chosen = look.Get(options);
                  if (use) {
                      chosen.isOn = options.*use != 0;
                      chosen.text = options.*text;
                  }
                  delete *shown;
                  *shown = new CSlideShowTextPage(
                      name, chosen, use ? CSlideShowTextPage::Parts::All : CSlideShowTextPage::Parts::LookOnly);
                  place->addWidget(*shown);
              });
              m_take.push_back([=](CGaldenoOptions& options) {
                  const SlideText chosen = (*shown)->GetText();
                  look.Set(options, chosen);
                  if (use) {
                      options.*use = chosen.isOn;
                      options.*text = chosen.text;
                  }
              });
          };
    add(Str(122754, "Text at the top"), &CGaldenoOptions::useHeader, &CGaldenoOptions::headerText, HeaderLook);
    add(Str(122755, "Text at the bottom"), &CGaldenoOptions::useFooter, &CGaldenoOptions::footerText, FooterLook);
    add(Str(266570, "Captions of the pictures"), nullptr, nullptr, CaptionLook);
    page->Body()->addStretch();
}

void CGaldenoWizard::AddMoviePage()
{
    auto* const page = AddPage(
        new CAskingPage(Str(266560, "Playing"), {.isWanted = [this] { return GetKind() == ShowKind::Flash; }}));
    auto* const form = new CFormPage(LabelWidth);
    auto* const advance = Choice({Str(266562, "By itself"), Str(266561, "By hand")});
    auto* const order = Choice({Str(122719, "Forward"), Str(122720, "Backward"), Str(122721, "Random")});
    auto* const background = new CMirellColorButton(Str(122722, "Background"), Qt::black);
    background->UseRecentColors();
    auto* const frames = new CMirellIntegerEdit(12, 60);
    auto *const width = new CMirellIntegerEdit(10, 5000), *const height = new CMirellIntegerEdit(10, 5000);
    form->AddRow(Str(266563, "Next picture"), advance, ChoiceWidth);
    form->AddRow(Str(122718, "Order"), order, ChoiceWidth);
    QCheckBox* const buttons = form->AddCheck(Str(266571, "Buttons in the movie"));
    QCheckBox* const repeat = form->AddCheck(Str(122724, "Start again at the end"));
    form->AddRow(Str(122722, "Background"), background, NumberWidth);
    form->AddRow(Str(266572, "Frames per second"), frames, NumberWidth);
    form->AddRow(Str(266573, "Width"), width, NumberWidth);
    form->AddRow(Str(266574, "Height"), height, NumberWidth);
    QCheckBox* const stretches = form->AddCheck(Str(266575, "Stretch the pictures to this size"));
    page->Body()->addWidget(form);
    page->Body()->addStretch();

    Bind(advance, &CGaldenoOptions::manualAdvance);
    Bind(order, &CGaldenoOptions::flashDirection);
    Bind(buttons, &CGaldenoOptions::showButtons);
    Bind(repeat, &CGaldenoOptions::flashRepeat);
    Bind(frames, &CGaldenoOptions::framesPerSecond);
    Bind(width, &CGaldenoOptions::flashWidth);
    Bind(height, &CGaldenoOptions::flashHeight);
    Bind(stretches, &CGaldenoOptions::stretch);
    m_show.push_back([=](CGaldenoOptions& options) { background->SetColor(QColor::fromRgb(options.flashBackground)); });
    m_take.push_back(
        [=](CGaldenoOptions& options) { options.flashBackground = background->GetColor().rgb() & 0xFFFFFF; });
    connect(advance, &QComboBox::currentIndexChanged, this, [=](int isManual) {
        buttons->setEnabled(!isManual);
        repeat->setEnabled(!isManual);
    });
}

// ---- Where it goes

void CGaldenoWizard::AddOutputPage(ShowKind kind)
{
    const KindText& text = s_kinds[int(kind)];
    auto* const output
        = new CPlaceField(CPlaceField::Kind::NewFile, QString::fromLatin1(text.extension), ToFilter(text.filter));
    auto* const project = new CPlaceField(CPlaceField::Kind::NewFile, u"asw"_s, ToFilter(61));
    auto* const form = new CFormPage(LabelWidth);
    form->AddRow(Str(167069, "File"), output);
    if (kind != ShowKind::Flash) {
        auto* const sizes = new QComboBox;
        for (const auto& [width, height] : CGaldenoOptions::Sizes)
            sizes->addItem(width ? u"%1 × %2"_s.arg(width).arg(height) : Str(266576, "As they are"));
        QLabel* const size = Fact();
        form->AddRow(Str(266577, "Size of the pictures"), sizes, ChoiceWidth);
        form->AddRow(Str(266578, "Size of the file"), size);
        m_show.push_back([sizes](CGaldenoOptions& options) {
            sizes->setCurrentIndex(std::clamp(options.outputSize, 0, sizes->count() - 1));
        });
        m_take.push_back([=, this](CGaldenoOptions& options) {
            if (GetKind() == kind)
                options.outputSize = sizes->currentIndex();
        });
        m_sizes[size_t(kind)] = size;
        connect(sizes, &QComboBox::activated, this, &CGaldenoWizard::UpdateSize);
    }
    QCheckBox* const savesProject = form->AddCheck(Str(266579, "Keep a project, to go on with later"));
    form->AddRow(Str(266558, "Project"), project);
    connect(savesProject, &QCheckBox::toggled, project, &QWidget::setEnabled);
    const auto saves = kind == ShowKind::Flash ? &CGaldenoOptions::savesFlashProject : &CGaldenoOptions::savesProject;
    savesProject->setChecked(m_options.*saves != 0);
    project->setEnabled(savesProject->isChecked());

    m_show.push_back([project, this](CGaldenoOptions&) {
        if (!m_projectPath.isEmpty())
            project->SetPath(m_projectPath);
    });
    const auto suggest = [](CPlaceField* field, const QString& folder, int name, const char* extension) {
        if (field->GetPath().isEmpty())
            field->Suggest(PathCombine(folder.isEmpty() ? GetKnownFolder(KnownFolder::Documents) : folder,
                AppendExtension(Str(name), QString::fromLatin1(extension))));
    };
    auto* const page = AddPage(new CAskingPage(Str(10348, "Output"),
        {.isWanted = [this, kind] { return GetKind() == kind; },
            .onShown =
                [=, this] {
                    suggest(output, m_options.outputFolder, text.fileName, text.extension);
                    suggest(project, m_options.projectFolder, TextId(10549, "Slide show project"), "asw");
                    UpdateSize();
                },
            .onNext =
                [=, this] {
                    m_options.*saves = savesProject->isChecked();
                    return LeaveOutputPage(*output, savesProject->isChecked() ? project : nullptr);
                }}));
    page->SetAction(Str(266018, "Create"));
    page->Body()->addWidget(form);
    page->Body()->addStretch();
}

void CGaldenoWizard::UpdateSize()
{
    QLabel* const label = m_sizes[size_t(GetKind())];
    if (!label)
        return;
    m_runner.Run([port = m_port, label, project = GetProject()](const std::stop_token& stop) {
        const uint64_t bytes = EstimateShowSize(project, stop);
        port.Post([label, bytes, stop] {
            if (!stop.stop_requested())
                label->setText(Str(266580, "About %1").arg(FormatByteSize(bytes)));
        });
    });
}

ShowProject CGaldenoWizard::GetProject()
{
    TakeOptions();
    return {m_options, m_slides->GetSlides()};
}

bool CGaldenoWizard::LeaveOutputPage(CPlaceField& output, CPlaceField* project)
{
    // Saved again, a project loses for good what wasn't found: its disk may only be in the drawer.
    m_replacesProject = project && (m_lacksFiles || project->GetPath() != m_projectPath);
    if ((m_replacesProject && !project->Check()) || !output.Check())
        return false;
    m_options.outputFolder = GetParentPath(output.GetPath());
    if (project)
        m_options.projectFolder = GetParentPath(project->GetPath());
    m_order = {GetProject(), output.GetPath(), project ? project->GetPath() : QString()};
    m_options.Save();
    return true;
}

// ---- The work

void CGaldenoWizard::AddBuildPages()
{
    CResultPage* const page = AddBuildStep(Str(1469, "Creating the slide show"),
        {Str(266581, "Pictures"), Str(266582, "Music and sounds"), Str(266583, "The file")},
        [this](CWorkPage::Host& host) { return Build(host); });
    page->Body()->insertWidget(1, m_result = new CShowResult); // below the heading
}

CResultPage::Result CGaldenoWizard::Build(CWorkPage::Host& host)
{
    const ShowOrder& order = m_order;
    CResultPage::Result result;
    if (!order.projectPath.isEmpty()) {
        const Result<> kept
            = m_replacesProject && FileExists(order.projectPath) ? KeepInTrash(order.projectPath) : Result<>();
        if (kept && SaveShowProject(order.projectPath, order.project))
            host.Port().Post([this, path = order.projectPath] {
                m_projectPath = path;
                m_lacksFiles = false;
                m_options.AddRecentProject(path);
                m_options.Save();
            });
        else
            result.details.append(Str(59, "The project “%1” couldn't be saved.").arg(ToDisplayName(order.projectPath)));
    }

    const ShowKind kind = order.project.options.kind;
    const auto tell = [&host](int step, double part) { return host.OnProgress(step, part); };
    const ShowBuildHost asks{tell, [&host, this] {
                                 bool accepts = false;
                                 host.Port().Ask([&] {
                                     accepts = MirellMessageBox(this, Str(52, "The music is too short for this number"),
                                                   MessageButtons::YesNo, MessageIcon::Question)
                                         == MessageAnswer::Yes;
                                 });
                                 return accepts;
                             }};
    const Result<BuiltShow> built = kind == ShowKind::Flash ? BuildMovie(order, tell) : BuildStandAlone(order, asks);
    host.Port().Post([this, kind, path = built ? order.output : QString()] { m_result->SetShow(path, kind); });
    if (!built) {
        result.heading = Str(1462, "The slide show wasn't created.");
        result.details.prepend(built.error().code == ECANCELED ? Str(266028, "You cancelled it.")
                                                               : QString::fromStdString(built.error().message));
        return result;
    }
    result.heading = Str(1463, "The slide show has been created.");
    if (const qsizetype missing = built->missingPictures.size())
        result.details.append(
            Str(266584, "Files that can't be read were left out: %1").arg(QLocale().toString(missing)));
    if (const qsizetype missing = built->missingSounds.size())
        result.details.append(
            Str(266586, "Sounds that can't be played were left out: %1").arg(QLocale().toString(missing)));
    result.files = built->missingPictures + built->missingSounds;
    if (kind == ShowKind::Flash) // the others have a button for it
        result.links.emplace_back(Str(266543, "Start the show"), order.output);
    result.links.emplace_back(Str(162142, "Open the folder"), GetParentPath(order.output));
    return result;
}
