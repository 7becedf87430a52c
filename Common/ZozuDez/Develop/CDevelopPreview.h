// CDevelopPreview: keeps a canvas showing a session's picture with its settings, and lends the view to one tool.
//
// A worker renders the whole picture at the size that fits the view, and what is in sight once more when that is
// zoomed in. The newest request wins. While the hand moves, sharpening and noise reduction wait for a pause.
#pragma once

#include "Common/PImage/Develop/DevelopRenderSettings.h"
#include "Common/ZozuDez/Develop/CDevelopSession.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

#include <QPointer>

class QAbstractButton;

namespace orv {

class CEditDIBView;
class CEditViewTool;
class CViewTabManager;

class CDevelopPreview final
    : public QObject
    , private IEditProgress
    , private IEditMessages {
    Q_OBJECT

public:
    struct ShownMask {
        MaskKind kind;
        AdjustmentFamily family;
        int index;
        bool operator==(const ShownMask&) const = default;
    };

    // What is shown beside the settings; none of it reaches a saved picture.
    struct Viewing {
        bool isUncropped = false, showsCameraTones = false;
        DevelopRenderSettings::DetailView detail = {};
        int colourRange = -1; // of the colour wheel, as a mask
        std::optional<ShownMask> mask;
        QColor maskColour = Qt::red;
        QSize spotSize;     // of a part that is rendered at its actual size too; empty: none
        QPointF spotCentre; // in parts of the picture
        bool operator==(const Viewing&) const = default;
    };

    CDevelopPreview(CDevelopSession& session, CViewTabManager& canvas); // both outlive it
    ~CDevelopPreview() override;

    [[nodiscard]] CDevelopSession& Session() const { return m_session; }
    [[nodiscard]] CEditDIBView& View() const;
    [[nodiscard]] const Viewing& GetViewing() const { return m_viewing; }
    template<typename Value>
    void Show(Value Viewing::*what, Value value)
    {
        if (std::exchange(m_viewing.*what, value) != value)
            Request();
    }
    void ShowFullScreen();
    void ShowMessage(const QString& text) const; // over the picture, for a moment

    // Of what was rendered last.
    [[nodiscard]] const CDIBPtr& GetPixels() const { return m_pixels; }
    [[nodiscard]] const DevelopStatistics& GetStatistics() const { return m_statistics; }
    [[nodiscard]] QColor GetColourAt(QPointF part) const;       // invalid beside the picture
    [[nodiscard]] QColor GetSourceColourAt(QPointF part) const; // the same, but in colour for black and white
    [[nodiscard]] CDevelopGeometryMapper GetMapper() const;     // to the picture as the view has it
    void Wait();                                                // until all is shown: for tests

    // The button stays down as long as its tool is in use.
    void StartTool(std::unique_ptr<CEditViewTool> tool, QAbstractButton* button);
    bool EndTool(); // false: there was none
    [[nodiscard]] QAbstractButton* GetToolButton() const;

Q_SIGNALS:
    void Rendered();
    void SpotRendered(const orv::CDIBPtr& pixels);
    void Measured(); // new statistics
    void Failed();   // for want of memory

private:
    struct Processors;
    struct Order;
    struct Frame;

    void OnOpened();
    void Request();
    void Render();
    [[nodiscard]] Order MakeOrder();
    void ShowFrame(const Order& order, const Frame& frame);

    CDevelopSession& m_session;
    CViewTabManager& m_canvas;
    Viewing m_viewing;
    std::shared_ptr<Processors> m_pProcessors; // the worker's
    CDevelopParams m_ordered;
    double m_fitScale = 0;
    bool m_isRequested = false;

    CDIBPtr m_pixels;
    DevelopStatistics m_statistics;
    std::optional<DevelopGeometry> m_originalGeometry; // with which the canvas has the original

    std::unique_ptr<CEditViewTool> m_pTool;
    QPointer<QAbstractButton> m_pToolButton;
    CPreviewWorker m_worker{*this, *this}; // last: its thread ends first
};

} // namespace orv
