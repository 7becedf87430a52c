#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Products/Mirell/Options/Pages.h"
#include "Products/Mirell/OptionsDialog/COptionsDlg.h"

#include <gmock/gmock.h>

using namespace orv;

void JoinOptions();

namespace {

struct OptionsDialog : testing::Test {
    static void SetUpTestSuite() { JoinOptions(); }

    static QList<QCheckBox*> BoxesOf(const COptionsDlg& dialog)
    {
        return dialog.GetCurrentPage()->findChildren<QCheckBox*>();
    }

    COptions m_options, m_otherWindow;
};

TEST_F(OptionsDialog, EveryBoxReachesTheStoreAndTheOtherWindows)
{
    for (const OptionsPageInfo& info : OptionsPages()) {
        if (!info.IsOffered())
            continue;
        const auto open = [&](COptions& options) {
            return std::make_unique<COptionsDlg>(nullptr, options, nullptr, info.id, info.id);
        };
        const auto untouched = open(m_options);
        untouched->accept();
        EXPECT_FALSE(untouched->GetChange().isAnything) << info.title;

        for (qsizetype i = 0; i < BoxesOf(*untouched).size(); ++i) {
            const auto cancelled = open(m_options), saved = open(m_options);
            const bool before = BoxesOf(*saved)[i]->isChecked();
            SCOPED_TRACE(BoxesOf(*saved)[i]->text().toStdString());
            BoxesOf(*cancelled)[i]->toggle();
            cancelled->reject();
            EXPECT_EQ(BoxesOf(*open(m_otherWindow))[i]->isChecked(), before);

            BoxesOf(*saved)[i]->toggle();
            saved->accept();
            COptions nextStart;
            EXPECT_EQ(saved->GetChange().mask & info.changeBits, info.changeBits);
            EXPECT_NE(BoxesOf(*open(m_otherWindow))[i]->isChecked(), before);
            EXPECT_NE(BoxesOf(*open(nextStart))[i]->isChecked(), before);
        }
    }
}

TEST_F(OptionsDialog, WhatNobodyTouchedStaysAsItIs)
{
    m_options.Get<CViewerOptions>()->panSpeed = 99;
    m_options.Get<CViewerOptions>()->zoomMode = -7;
    COptionsDlg dialog(nullptr, m_options, nullptr, OptionsPage::ViewWindow, OptionsPage::ViewMode);
    BoxesOf(dialog)[0]->click();
    dialog.accept();
    EXPECT_TRUE(dialog.GetChange().Has(&CViewerOptions::stickyZoom));
    EXPECT_FALSE(dialog.GetChange().Has(&CViewerOptions::panSpeed));
    EXPECT_EQ(m_options.Get<CViewerOptions>()->panSpeed, 99);
    EXPECT_EQ(m_options.Get<CViewerOptions>()->zoomMode, -7);
}

TEST_F(OptionsDialog, ResetAllWaitsForSave)
{
    for (const bool saves : {false, true}) {
        m_options.Get<CFileListOptions>()->showGrid = true;
        m_options.Get<CBrowserOptions>()->previewHistGrey = true; // has no control
        m_options.Get<CColorMgtOptions>()->proofEnabled = true;
        m_options.HandChangesToAll();
        COptionsDlg dialog(nullptr, m_options, nullptr, OptionsPage::None, OptionsPage::ManageMode);
        dialog.ResetAll();
        saves ? dialog.accept() : dialog.reject();
        EXPECT_EQ(m_options.Get<CFileListOptions>()->showGrid, !saves);
        EXPECT_EQ(m_options.Get<CBrowserOptions>()->previewHistGrey, !saves);
        EXPECT_EQ(m_otherWindow.Get<CFileListOptions>()->showGrid, !saves);
        EXPECT_EQ(m_otherWindow.Get<CColorMgtOptions>()->proofEnabled, !saves);
    }
}

} // namespace
