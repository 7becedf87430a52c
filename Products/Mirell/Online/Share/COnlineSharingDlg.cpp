#include "Products/Mirell/Online/Share/COnlineSharingDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Frame/UploadTypes.h"
#include "Products/Mirell/Online/Share/CAddressBookDlg.h"
#include "Products/Mirell/Online/Share/CEmailEditCtrl.h"
#include "Products/Mirell/SelectItems/CChosenItems.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_longestName = 100;
constexpr auto s_typeValue = "SharingUploadFormat"_L1;

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

QString FindNameProblem(const QString& name)
{
    static const QRegularExpression s_refused(uR"([\\/:*?"<>|])"_s);
    if (name.isEmpty())
        return Str(22249, "Enter a name for the online folder.");
    if (name.contains(s_refused))
        return Str(22262, "A name can't contain any of these characters:");
    if (name.startsWith(u'.'))
        return Str(21987, "A folder name can't begin with a full stop.");
    return {};
}

} // namespace

COnlineSharingDlg::COnlineSharingDlg(IBrowser& browser, IOnlineStorage& storage, const CDirRefTable& files)
    : CMirellDialog(browser.GetFrameWnd(), Str(22259, "Share files"), 640)
    , m_storage(storage)
    , m_name(new QLineEdit)
    , m_parent(new QComboBox)
    , m_type(MakeUploadTypeBox())
    , m_recipients(new CEmailEditCtrl)
    , m_files(new CChosenItems(browser, CSelectItemsFileList::Role::ChoiceWithFilms))
{
    setObjectName(u"OnlineSharing"_s);
    m_name->setMaxLength(s_longestName);
    m_type->setCurrentIndex(
        std::max(0, m_type->findData(Settings().GetDWORD(s_typeValue, uint32_t(UploadType::Large)))));

    auto* const form = new CFormPage;
    form->AddRow(Str(295192, "New folder"), m_name);
    form->AddRow(Str(295193, "in"), m_parent);
    form->AddRow(Str(21873, "Upload size"), m_type, 240);
    form->AddRow(Str(5375, "Recipients"), m_recipients);
    if (GetAddressBook()) {
        QPushButton* const book = PushButton(Str(22231, "Address book…"));
        connect(book, &QPushButton::clicked, this, &COnlineSharingDlg::ChooseRecipients);
        form->AddRow({}, book, book->sizeHint().width());
    }
    form->AddNote(Str(295194, "After the upload, a page of the online storage opens that sends them the link."));
    m_files->Add(files);
    m_files->setMinimumHeight(220);
    Body()->addWidget(form);
    Body()->addWidget(m_files, 1);
    m_share = SetAction(Str(295195, "Upload and share"));
    connect(m_files, &CChosenItems::Changed, this, [this] { m_share->setEnabled(!m_files->GetEntries().IsEmpty()); });
    connect(m_parent, &QComboBox::currentIndexChanged, this, &COnlineSharingDlg::ReadNeighbours);
    ReadFolders();
    m_name->setFocus();
}

void COnlineSharingDlg::ReadFolders()
{
    m_parents = {{}}; // the root
    m_parent->addItem(Str(240, "Online storage"));
    m_storage.ListFolders({}, [self = QPointer(this)](const orv::Result<std::vector<OnlineFolder>>& folders) {
        if (!self)
            return;
        if (!folders)
            MirellMessageBox(self,
                Str(22264, "The list of online folders can't be read.") + u"\n\n"_s
                    + QString::fromStdString(folders.error().message));
        for (const OnlineFolder& folder : folders.value_or(std::vector<OnlineFolder>())) {
            self->m_parents.push_back(folder);
            self->m_parent->addItem(folder.path);
        }
    });
    ReadNeighbours();
}

void COnlineSharingDlg::ReadNeighbours()
{
    m_neighbours = orv::Failure(Str(21764, "Reading the online folders…").toStdString());
    const QString parent = GetParentFolder().path;
    m_storage.ListFolders(parent, [self = QPointer(this), parent](orv::Result<std::vector<OnlineFolder>> folders) {
        if (self && parent == self->GetParentFolder().path)
            self->m_neighbours = std::move(folders);
    });
}

CDirRefTable COnlineSharingDlg::GetFiles() const
{
    return m_files->GetEntries();
}

OnlineFolder COnlineSharingDlg::GetParentFolder() const
{
    return m_parents[size_t(std::max(0, m_parent->currentIndex()))];
}

QString COnlineSharingDlg::GetFolderName() const
{
    return m_name->text().trimmed();
}

UploadType COnlineSharingDlg::GetUploadType() const
{
    return UploadType(m_type->currentData().toInt());
}

void COnlineSharingDlg::ChooseRecipients()
{
    m_recipients->Add(CAddressBookDlg::Choose(this));
    m_recipients->setFocus();
}

bool COnlineSharingDlg::CheckName()
{
    const QString name = GetFolderName();
    QString problem = FindNameProblem(name);
    if (problem.isEmpty() && !m_neighbours) {
        problem = QString::fromStdString(m_neighbours.error().message);
        ReadNeighbours(); // for another try
    }
    const bool isTaken = m_neighbours && std::ranges::any_of(*m_neighbours, [&](const OnlineFolder& folder) {
        return folder.path.section(u'/', -1).compare(name, Qt::CaseInsensitive) == 0;
    });
    if (isTaken)
        problem = Str(21983, "There is already a folder with this name. Enter");
    if (problem.isEmpty())
        return true;
    MirellMessageBox(this, problem);
    m_name->selectAll();
    m_name->setFocus();
    return false;
}

bool COnlineSharingDlg::CheckRecipients()
{
    m_addresses.clear();
    for (const Recipient& recipient : m_recipients->GetRecipients()) {
        if (!IsValidEmailAddress(recipient.address)) {
            MirellMessageBox(this, Str(22293, "An e-mail address isn't valid. Check the recipients."));
            m_recipients->Edit(recipient);
            return false;
        }
        m_addresses << recipient.address;
    }
    return true;
}

// More recipients need more lines.
bool COnlineSharingDlg::event(QEvent* event)
{
    const bool isDone = CMirellDialog::event(event);
    if (event->type() == QEvent::LayoutRequest && isVisible())
        resize(width(), std::max(height(), layout()->totalHeightForWidth(width())));
    return isDone;
}

void COnlineSharingDlg::accept()
{
    if (!CheckName() || !CheckRecipients())
        return;
    Settings().SetDWORD(s_typeValue, uint32_t(GetUploadType()));
    CMirellDialog::accept();
}
