// CMirellWizard: a dialog of several pages: its steps on top, Back and Next below.
//
//     CMirellWizard wizard(this, title, {720, 480});
//     wizard.AddPage(new CSourcePage(settings));
//     wizard.AddPage(new CTargetPage(settings));
//     if (wizard.exec() == QDialog::Accepted) …
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

class CMirellWizard;
class QHBoxLayout;
class QStackedWidget;

// One page. Pages that follow each other under the same name are one step.
class CMirellPropertyPage : public QWidget {
    Q_OBJECT

public:
    explicit CMirellPropertyPage(const QString& step);

    [[nodiscard]] QVBoxLayout* Body() const { return m_body; }
    [[nodiscard]] const QString& GetStep() const { return m_step; }
    [[nodiscard]] CMirellWizard* Wizard() const;

    void SetWatermark(const QString& icon); // large, left of the content: for a first or last page that only tells
    void SetAction(const QString& action);  // instead of "Next" or "Finish": what begins here, "Back up"

    // The wizard asks these again whenever a page says Changed.
    [[nodiscard]] virtual bool IsWanted() const { return true; }   // else it is passed over
    [[nodiscard]] virtual bool IsComplete() const { return true; } // else Next is off
    [[nodiscard]] virtual bool CanGoBack() const { return true; }  // not while work runs, nor after it
    [[nodiscard]] virtual bool CanCancel() const { return true; }  // not when all is done: the button goes away

    virtual void OnSetActive() { }
    // False: the page stays, and has said why.
    virtual bool OnWizardNext() { return true; }
    virtual bool OnWizardBack() { return true; }
    virtual bool OnQueryCancel() { return true; }

Q_SIGNALS:
    void Changed();

private:
    friend class CMirellWizard;

    QString m_step, m_action;
    QVBoxLayout* m_body;
};

class CMirellWizard : public CMirellDialog {
    Q_OBJECT

public:
    CMirellWizard(QWidget* owner, const QString& title, QSize size);

    template<typename Page>
    Page* AddPage(Page* page)
    {
        Append(page);
        return page;
    }
    void AddSideButton(QWidget* button); // left in the band: Help, Reset

    [[nodiscard]] CMirellPropertyPage* GetActivePage() const { return PageAt(m_active); }
    void SetActivePage(CMirellPropertyPage* page); // without asking the one that is shown
    void Next();                                   // on the last page: accepts
    void Back();

    void reject() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    class Steps;

    void Append(CMirellPropertyPage* page);
    [[nodiscard]] CMirellPropertyPage* PageAt(int index) const;
    [[nodiscard]] CMirellPropertyPage* Neighbour(int direction) const;
    void UpdateButtons();

    Steps* m_steps;
    QStackedWidget* m_pages;
    QHBoxLayout* m_side;
    QPushButton *m_cancel, *m_back, *m_next;
    int m_active = -1;
};
