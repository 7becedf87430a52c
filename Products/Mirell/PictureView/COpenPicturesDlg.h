// COpenPicturesDlg: chooses pictures anywhere on the disk, and shows the one that is marked.
//
// Folder, kind of files and whether the preview is wanted are remembered.
#pragma once

#include <QFileDialog>

class QCheckBox;
class QLabel;

namespace orv {
class COptions;
class ImageView;
} // namespace orv

class COpenPicturesDlg : public QFileDialog {
    Q_OBJECT

public:
    // `folder`: where it begins when nothing was chosen before.
    COpenPicturesDlg(QWidget* owner, orv::COptions& options, const QString& folder);

    void accept() override;
    [[nodiscard]] QStringList GetPaths() const; // in the form of FileName.h

private:
    [[nodiscard]] QWidget* MakePreview();
    void ShowMarked();
    void Describe();

    orv::COptions& m_options;
    QString m_marked;
    QCheckBox* m_wantsPreview = nullptr;
    orv::ImageView* m_view = nullptr;
    QLabel* m_facts = nullptr;
};
