#include "Products/Mirell/FaceTools/CFaceDetectionEmbeddedDlg.h"

#include "Common/DesktopParts/KeysAhead.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FaceTools/CFaceRow.h"

#include <QApplication>
#include <QPushButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using State = CFaceDetectionController::State;

CFaceDetectionEmbeddedDlg::CFaceDetectionEmbeddedDlg(
    CFaceDetectionController& controller, std::function<void()> search, QWidget* parent)
    : QScrollArea(parent)
    , m_controller(controller)
    , m_search(std::move(search))
{
    auto* const content = new QWidget;
    m_column = new QVBoxLayout(content);
    m_column->setContentsMargins(Look::PaneMargin - 4, 8, Look::PaneMargin - 4, 8);
    m_column->setSpacing(2);
    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
    connect(&controller, &CFaceDetectionController::Changed, this, &CFaceDetectionEmbeddedDlg::Show);
    connect(&controller, &CFaceDetectionController::Highlighted, content, [this] {
        for (CFaceRow* const row : m_rows) {
            row->update();
            if (row->Id() == m_controller.GetHighlighted() && !row->underMouse())
                ensureWidgetVisible(row);
        }
    });
    connect(&controller, &CFaceDetectionController::Leaving, this, [this] {
        for (CFaceRow* const row : m_rows)
            row->EndEditing();
    });
    // The catalog answers sooner. Who has to wait for a search goes on with something else.
    m_firstName.setSingleShot(true);
    m_firstName.setInterval(1s);
    connect(&m_firstName, &QTimer::timeout, this, &orv::ForgetHeldKeys);
    Show();
}

CFaceDetectionEmbeddedDlg::~CFaceDetectionEmbeddedDlg() = default;

QWidget* CFaceDetectionEmbeddedDlg::MakeMessage() const
{
    const auto message = [](QStringView icon, const QString& what, const QString& help = {}) {
        return EmptyState(icon.toString(), what, help);
    };
    switch (m_controller.GetState()) {
    case State::NoPicture:
        return message(u"image", Str(31155, "No picture is shown."));
    case State::Unavailable:
        return message(u"cloud-slash", Str(31143, "Faces aren't available for this file."),
            Str(32235, "It may be offline or in a folder that is excluded from the catalog."));
    case State::WrongFormat:
        return message(u"file-earmark", Str(31150, "Faces can't be found in this type of file."),
            Str(32233, "Open a picture to see the faces in it."));
    case State::WrongFolder:
        return message(u"folder-x", Str(31154, "Faces can't be found in this folder."),
            Str(32234, "Copy the picture to a normal folder first."));
    case State::NoModels:
        return message(u"exclamation-triangle", Str(31120, "Face detection"), m_controller.GetProblem());
    case State::NotSearched: {
        auto* const button = PushButton(Str(225007, "Find faces"));
        connect(button, &QPushButton::clicked, this, m_search);
        return EmptyState(u"person-bounding-box"_s, Str(31156, "Faces haven't been looked for in this picture yet."),
            Str(32232, "Find them now, or switch on face detection in the options."), button);
    }
    case State::Searching:
        return message(u"person-bounding-box", Str(31138, "Looking for faces…"));
    case State::Searched:
        break;
    }
    return message(u"person-bounding-box", Str(31142, "There are no faces in this picture."),
        Str(225008, "Draw a frame around a face that was missed."));
}

void CFaceDetectionEmbeddedDlg::Show()
{
    const bool hasFaces = !m_controller.GetFaces().empty();
    ShowFaces();
    if (m_firstName.isActive())
        GoToFirstName();
    const std::pair now(hasFaces ? State::Searched : m_controller.GetState(), m_controller.GetProblem());
    if (m_pMessage && m_told == now && m_hasTold == hasFaces)
        return;
    m_told = now;
    m_hasTold = hasFaces;
    delete m_pMessage;
    m_pMessage = hasFaces ? Note(Str(225008, "Draw a frame around a face that was missed.")) : MakeMessage();
    m_pMessage->setContentsMargins(4, 4, 4, 4);
    m_column->addWidget(m_pMessage, 1, hasFaces ? Qt::AlignTop : Qt::Alignment());
}

// A row stays as long as its face: somebody may be typing in it.
void CFaceDetectionEmbeddedDlg::ShowFaces()
{
    const auto& faces = m_controller.GetFaces();
    bool hadFocus = false;
    std::erase_if(m_rows, [&](CFaceRow* row) {
        const bool hasGone = !m_controller.FindFace(row->Id());
        if (hasGone) {
            hadFocus |= row->isAncestorOf(QApplication::focusWidget());
            m_column->removeWidget(row);
            row->hide();
            row->deleteLater(); // the call may come from its own button
        }
        return hasGone;
    });
    if (hadFocus) // else the next button in the window would get the keys
        Q_EMIT Left();
    for (int i = 0; i < static_cast<int>(faces.size()); ++i) {
        const ShownFace& face = faces[static_cast<size_t>(i)];
        auto row = std::ranges::find(m_rows, face.id, &CFaceRow::Id);
        if (row == m_rows.end()) {
            row = m_rows.insert(m_rows.begin() + i, new CFaceRow(m_controller, face.id, widget()));
            connect(*row, &CFaceRow::NextWanted, this, [this, its = *row] { GoOnFrom(its); });
            connect(*row, &CFaceRow::Left, this, &CFaceDetectionEmbeddedDlg::Left);
            m_column->insertWidget(i, *row);
        }
        (*row)->Show(face);
    }
}

void CFaceDetectionEmbeddedDlg::GoOnFrom(const CFaceRow* row)
{
    const auto its = std::ranges::find(m_rows, row);
    CFaceRow* const next = its == m_rows.end() || its + 1 == m_rows.end() ? m_rows.front() : *(its + 1);
    next->EditName();
    ensureWidgetVisible(next);
}

void CFaceDetectionEmbeddedDlg::EditFirstName()
{
    m_firstName.start();
    orv::HoldKeysForDialog(); // else the name would be commands for the picture
    GoToFirstName();
}

void CFaceDetectionEmbeddedDlg::GoToFirstName()
{
    const State state = m_controller.GetState();
    if (m_rows.empty() && (state == State::NoPicture || state == State::Searching)) // they may still come
        return;
    m_firstName.stop();
    if (m_rows.empty()) // what follows is for the picture
        return orv::ForgetHeldKeys();
    m_rows.front()->EditName();
    orv::LetKeysGo();
}
