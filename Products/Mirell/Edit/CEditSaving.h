// CEditSaving: saving the document, and seeing to it that no unsaved work is lost.
//
// Save never flattens: a picture with layers is offered the layered format. Whatever fails leaves the old file whole,
// and the document open and changed. The history goes on across a save.
#pragma once

#include "Common/Metadata/CKnownFile.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;
struct EditSource;
class QSessionManager;

namespace orv {
struct DocumentState;
struct SaveAsParams;
} // namespace orv

class CEditSaving final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CEditSaving(IViewerHost& host);
    ~CEditSaving() override;

    enum class Kind { Save, SaveAs, Copy };
    bool Save(Kind kind); // of a settled session. False: cancelled or failed, and the person knows

    [[nodiscard]] bool IsChanged() const;      // since it was saved
    [[nodiscard]] bool HasUnsavedWork() const; // also in an open filter or a tool
    void ConfirmLeave(LeaveReason reason, std::function<void(bool agrees)> answer);
    void OnFileChanged(FileChange change);

private:
    [[nodiscard]] bool CanSave(Kind kind) const;
    void SettleAndSave(Kind kind, std::function<void(bool isSaved)> then = {});
    [[nodiscard]] bool NeedsLayeredFormat() const;
    [[nodiscard]] bool CanWriteItsFormat() const;                                // that of the picture's file
    [[nodiscard]] std::optional<Kind> ConfirmReplacing(const QString& path);     // nothing: cancelled
    [[nodiscard]] orv::Result<> KeepStrangersVersion(const QString& path) const; // on a worker
    [[nodiscard]] orv::SaveAsParams MakeParams(Kind kind, const QString& path, bool isFileThere) const;
    void AfterSaving(Kind kind, const orv::SaveAsParams& params, const EditSource& after,
        const DirEntryRefCountPtr& saved, uint64_t pictureId);
    void MarkSaved(uint64_t pictureId, const orv::DocumentState& document);
    enum class Trial { First, Second };
    void AskToSave(std::function<void(bool agrees)> answer, Trial trial = Trial::First);
    void Rescue();
    void OnLogout(QSessionManager& manager);

    CEditHost& m_edit;
    bool m_isSaving = false;
    std::shared_ptr<const CKnownFile> m_written; // the file of the last save
    QString m_rescued; // the file that has the unsaved work, as long as nothing is done to the picture
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // look at the file
};
