#include "Products/Mirell/Properties/CPropsFileDlg.h"

#include "Common/Metadata/Fields.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Properties/CPropsAudioDlg.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsFactsGroup.h"

#include <QCheckBox>
#include <QVBoxLayout>

#include <algorithm>
#include <optional>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Of files: in a protected folder nothing could be written any more. Nothing without a file.
std::optional<Qt::CheckState> GetProtection(const CDirRefTable& entries)
{
    int files = 0, readOnly = 0;
    for (const DirEntryRefCountPtr& entry : entries)
        if (!entry->IsFolder() && !orv::IsFarFile(entry->GetPath())) {
            ++files;
            readOnly += entry->IsReadOnly();
        }
    if (!files)
        return {};
    return !readOnly ? Qt::Unchecked : readOnly == files ? Qt::Checked : Qt::PartiallyChecked;
}

} // namespace

CPropsFileDlg::CPropsFileDlg(QWidget* parent)
    : CPropertyDialog(parent)
    , m_file(new CPropsFactsGroup(Str(18052, "File")))
    , m_picture(new CPropsFactsGroup(Str(18064, "Picture properties")))
    , m_shot(new CPropsFactsGroup(Str(306, "Camera")))
    , m_note(new CPropsAudioDlg)
    , m_readOnly(new QCheckBox(Str(GetFieldInfo(MDSF_FILE_READONLY).text)))
{
    auto* protection = new QWidget;
    LayOutPropsRow(protection, {}, {}, m_readOnly);
    m_file->Body()->addWidget(protection);
    for (CPropsFactsGroup* group : {m_file, m_picture, m_shot})
        group->RememberOpen(u"File"_s);
    auto* column = new CPropsColumn;
    column->SetGroups({m_file, m_picture, m_shot, m_note});
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(column);

    connect(m_file, &CPropsFactsGroup::FolderRequested, this, [this] { Q_EMIT FolderRequested(m_folder); });
    connect(m_readOnly, &QCheckBox::clicked, this, [this] {
        m_readOnly->setTristate(false);
        Q_EMIT Edited({{MDSF_FILE_READONLY, QString::number(m_readOnly->isChecked())}});
    });
}

CPropsFileDlg::~CPropsFileDlg()
{
    m_port.Close();
    LeaveSmallWork(m_threads);
}

void CPropsFileDlg::UpdateProperties(const CDirRefTable& selection, const MergedValueMap& /*values*/, Typed /*typed*/)
{
    m_folder = selection[0]->GetParent();
    m_note->UpdateProperties(selection);
    m_threads.QuitAll(false);
    m_threads.Start(
        u"File facts"_s, [this, port = m_port, selection, run = ++m_run](orv::CThreadStore::CQuitThread& quit) {
            const auto post = [&](const std::function<void()>& show) {
                port.Post([this, run, show] {
                    if (run == m_run)
                        show();
                });
            };
            const bool isPicture = selection.GetCount() == 1 && (selection[0]->IsImage() || selection[0]->IsMedia());
            post([this, state = GetProtection(selection), file = DescribeFiles(selection),
                     picture = isPicture ? DescribePicture(*selection[0]) : PropsFacts(),
                     shot = isPicture ? DescribeShot(*selection[0]) : PropsFacts()] {
                m_file->Show(file);
                m_picture->Show(picture);
                m_shot->Show(shot);
                m_readOnly->setVisible(state.has_value());
                m_readOnly->setTristate(state == Qt::PartiallyChecked);
                m_readOnly->setCheckState(state.value_or(Qt::Unchecked));
            });
            if (std::any_of(selection.begin(), selection.end(), [](const auto& entry) { return entry->IsFolder(); }))
                SumFileSizes(
                    selection,
                    [&](const QString& size) { post([this, size] { m_file->SetText(GetSizeName(), size); }); },
                    quit.GetStopToken());
        });
}
