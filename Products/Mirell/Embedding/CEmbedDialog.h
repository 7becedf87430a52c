// The questions of this folder: what goes into the files, what never shall, and what goes out of them.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

namespace orv {
class COptions;
}
class QCheckBox;

// What is ticked is remembered, also after Cancel.
class CEmbedDialog : public CMirellDialog {
public:
    CEmbedDialog(QWidget* owner, orv::COptions& options, int fileCount, bool isOfSelection);
    ~CEmbedDialog() override;

private:
    orv::COptions& m_options;
    QCheckBox *m_ofCatalog, *m_faces, *m_sidecars, *m_network, *m_reminds;
};

class CClearEmbedPendingFlagsDialog : public CMirellDialog {
public:
    CClearEmbedPendingFlagsDialog(QWidget* owner, orv::COptions& options);
    void accept() override; // remembers what is ticked

private:
    orv::COptions& m_options;
    QCheckBox *m_ofCatalog, *m_faces;
};

class CRemoveMetadataDialog : public CMirellDialog {
public:
    CRemoveMetadataDialog(QWidget* owner, orv::COptions& options);
    void accept() override; // remembers what is ticked

private:
    orv::COptions& m_options;
    QCheckBox *m_exif, *m_own, *m_ownOfCatalog, *m_faces, *m_facesOfCatalog;
};
