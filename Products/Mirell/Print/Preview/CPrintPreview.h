// CPrintPreview: shows one page as it will lie in the tray.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Print/Preview/CPageDrafts.h"

class CPrintPreview : public CThemedControl {
    Q_OBJECT

public:
    CPrintPreview(CPrintImages images, orv::LockedRefPtr<orv::CColorMgtOptions> options);
    ~CPrintPreview() override;

    void Show(const PrintSetup& setup, int page); // one behind the last is the last
    [[nodiscard]] QString GetValueText() const override;

    struct Facts {
        int page = 0, pageCount = 0; // 0: there is no room
        int mostColumns = 0, mostRows = 0, columns = 0, rows = 0;
    };

Q_SIGNALS:
    void LaidOut(const CPrintPreview::Facts& facts);

protected:
    void PaintControl(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    [[nodiscard]] QRect GetPageRect() const;
    [[nodiscard]] CPageDrafts::Colours GetColours();

    const CPrintImages m_images;
    const orv::LockedRefPtr<orv::CColorMgtOptions> m_options;
    std::shared_ptr<CPageDrafts> m_drafts = std::make_shared<CPageDrafts>();

    struct Proof;
    std::shared_ptr<Proof> m_proof; // the colours of the setup, and the managers that know them

    PrintSetup m_setup;
    int m_page = 1;
    QImage m_shown;
    std::optional<Facts> m_facts; // none: the first page is on its way

    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: its tasks end first
};
