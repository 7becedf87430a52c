// COnlineFilePreviewDlg: one picture of the online storage, large. Its thumbnail stands in until the service has sent
// more.
#pragma once

#include <QDialog>

#include <functional>
#include <memory>

class IDirEntry;
class QLabel;

namespace orv {
class COptions;
class Image;
class ImageView;
} // namespace orv

class COnlineFilePreviewDlg : public QDialog {
    Q_OBJECT

public:
    // `giveUp` is called when the dialog is closed before the picture came.
    COnlineFilePreviewDlg(QWidget* owner, orv::COptions& options, const IDirEntry& file, const QImage& thumbnail,
        std::function<void()> giveUp);

    // Null: there is no larger one, or a problem kept it from coming.
    void ShowPicture(const std::shared_ptr<orv::Image>& picture, const QString& problem);

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void Fit(QSize picture);

    orv::ImageView* m_view;
    QLabel* m_status;
    std::function<void()> m_giveUp; // while it is awaited
};
