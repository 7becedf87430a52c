// A session without a window, for the tests of everything that is built on it.
//
//     TestSession test;                       // or TestSession test({.tools = …, .filters = …});
//     test.Open();                            // one layer of 64 × 48 pixels
//     test.session.Layers().FlattenImage();
//     test.Wait();                            // for what runs on the worker
//     EXPECT_TRUE(IP_PixelsEqual(test.Flattened(), expected));
#pragma once

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Session/IViewTabManager.h"

namespace orv {

struct TestHost : IHostAppCB {
    void BeginProgress(const QString&, std::function<void()> stop) override { cancel = std::move(stop); }
    void EndProgress() override { cancel = {}; }
    void ShowError(const QString& text) override { errors << text; }
    bool ConfirmRasterizeText() override { return agrees; }
    void AddImageFileAsLayer(const QString& path, int) override { addedFiles << path; }
    [[nodiscard]] QByteArray GetColorProfile() const override { return profile; }
    [[nodiscard]] QString PickMetadataFields() override { return pickedFields; }

    std::function<void()> cancel; // the button, while there is progress
    QStringList errors, addedFiles;
    QByteArray profile;
    QString pickedFields;
    bool agrees = true;
};

struct TestView final : IViewTabManager {
    [[nodiscard]] EditViewport GetViewport() const override { return viewport; }
    [[nodiscard]] QSize GetScreenSize() const override { return {1920, 1080}; }
    void SelectTab(ViewTab selected) override { tab = selected; }
    void SetViewImage(const ViewImage& shown) override { image = shown; }
    void ShowFullScreen(const CDIBPtr& picture) override { fullScreen = picture; }
    void KeepViewPosition(const QTransform& geometry) override { moved *= geometry; }

    EditViewport viewport;
    ViewTab tab = ViewTab::Current;
    ViewImage image;
    CDIBPtr fullScreen;
    QTransform moved;
};

struct TestSession {
    explicit TestSession(const EditSessionSetup& setup = {})
        : session(host, setup)
    {
        session.Attach(&view);
    }

    static CDIBPtr MakePicture(QSize size = {64, 48}, PixelFormat format = FormatBGRA32)
    {
        return IP_ConvertPixelFormat(FromQImage(MakeTestPicture(size.width(), size.height())), format);
    }
    static SelectionPtr MakeBox(const QRect& box, QSize size = {64, 48})
    {
        const auto selection = std::make_shared<CSelection>(size);
        selection->ApplyShape(box, SelectionMode::New, SelectionShape::Rectangle);
        return selection;
    }

    // All of it is in sight, at 100 %.
    void Open(const CDIBPtr& picture = MakePicture())
    {
        session.Open(picture);
        view.viewport = {picture->GetRect(), 1};
    }
    void Wait() { session.Worker().Wait(); }

    [[nodiscard]] CEMMultiLayerManager& Document() const { return *session.Document(); }
    [[nodiscard]] CDIBPtr Flattened() const { return FlattenDocument(Document().GetState()); }
    [[nodiscard]] CDIBPtr Previewed() const { return FlattenDocument(Document().GetState(), {.showPreviews = true}); }
    [[nodiscard]] int Steps() const { return session.History().GetMainHistory().GetUndoCount(); }

    TestHost host;
    TestView view;
    CEditMgr session;
};

} // namespace orv
