#include "Products/Mirell/GeoTag/CGeoTagMap.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/GeoTag/CGeoTagCard.h"
#include "Products/Mirell/GeoTag/CStreetTiles.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"
#include "Products/Mirell/GeoTag/MapSettings.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_step = 80;       // pixels that an arrow key moves the map
constexpr int s_markerStep = 10; // and a marker
constexpr int s_edge = 10;       // dragged files that rest so near to it move the map
constexpr int s_edgeStep = 100, s_edgeMs = 350;
constexpr int s_mostAncestors = 4; // of a tile that isn't there yet
constexpr double s_dotSize = 14, s_pillHeight = 22, s_markerMargin = 40;

bool IsMapKey(const QKeyEvent& key)
{
    constexpr Qt::Key keys[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_Plus, Qt::Key_Minus,
        Qt::Key_Equal, Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Home, Qt::Key_Return, Qt::Key_Enter};
    return !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        && std::ranges::find(keys, key.key()) != std::end(keys);
}

} // namespace

CGeoTagMap::CGeoTagMap(IBrowser& browser)
    : m_browser(browser)
    , m_script(MapViewState::Load())
    , m_controller(browser, m_script)
    , m_card(new CGeoTagCard(m_controller, this))
{
    setObjectName(u"Map"_s);
    setAccessibleName(Str(168330, "Map"));
    setFocusPolicy(Qt::StrongFocus);
    setAcceptDrops(true);
    setMouseTracking(true);
    setMinimumSize(180, 140);
    const auto showTiles = [this] {
        WantTiles();
        update();
    };
    connect(&m_script, &CGeoTagScript::Moved, m_card, &QWidget::hide); // its marker goes elsewhere
    connect(&m_script, &CGeoTagScript::Moved, this, showTiles);
    connect(&m_script, &CGeoTagScript::TypeChanged, this, &CGeoTagMap::ApplyServices);
    connect(&m_builtIn, &CMapTiles::Ready, this, showTiles);
    connect(&m_controller, &CGeoTagController::Changed, this, &CGeoTagMap::OnMarkersChanged);
    ApplyServices();
}

CGeoTagMap::~CGeoTagMap()
{
    m_port.Close();
    delete m_card; // it shows the controller
}

void CGeoTagMap::ApplyServices()
{
    const MapServices services = MapServices::Load();
    m_credit = services.credit;
    if (m_script.GetMapType() == MapType::Streets && IsTileAddress(services.tiles)) {
        if (!m_streets) {
            m_streets = std::make_unique<CStreetTiles>();
            connect(m_streets.get(), &CMapTiles::Ready, this, [this] {
                WantTiles(); // the built-in one is there until they come
                Describe();
                update();
            });
        }
        m_streets->SetAddress(services.tiles);
    } else {
        m_streets.reset();
    }
    WantTiles();
    update();
}

QString CGeoTagMap::GetValueText() const
{
    const GeoCluster* const cluster = GetCluster(m_current);
    return cluster ? Str(168331, "%1, %2 pictures").arg(DescribePosition(cluster->position)).arg(cluster->count)
                   : DescribePosition(m_script.GetMapCenter());
}

void CGeoTagMap::OnMarkersChanged()
{
    if (const auto& store = m_controller.GetStore()) {
        m_current = store->FindCluster(m_currentPicture);
        m_pressed = store->FindCluster(m_pressedPicture);
    }
    Describe();
    if (m_card->isVisible())
        m_card->ShowFile();
    update();
}

// What its notes and markers say to those who see none of it.
void CGeoTagMap::Describe()
{
    QStringList sentences{m_streets ? m_streets->GetProblem() : QString(), GetHint()};
    if (const auto& store = m_controller.GetStore())
        sentences << Str(168335, "%1 pictures at %2 markers")
                         .arg(QLocale().toString(store->GetEntities().size()),
                             QLocale().toString(store->GetClusters().size()));
    sentences.removeAll(QString());
    setAccessibleDescription(sentences.join(u' '));
}

// ---- Tiles

void CGeoTagMap::ForEachTile(const std::function<void(const MapTile& tile, const QRect& place)>& visit) const
{
    const QPoint origin = m_script.GetOrigin().toPoint();
    const int zoom = m_script.GetMapZoom(), count = 1 << zoom;
    const auto tileOf = [](int pixel) { return static_cast<int>(std::floor(pixel / double(MapTileSize))); };
    for (int y = std::max(tileOf(origin.y()), 0); y <= std::min(tileOf(origin.y() + height() - 1), count - 1); ++y)
        for (int x = tileOf(origin.x()); x <= tileOf(origin.x() + width() - 1); ++x)
            visit({zoom, (x % count + count) % count, y},
                {QPoint(x, y) * MapTileSize - origin, QSize(MapTileSize, MapTileSize)});
}

void CGeoTagMap::WantTiles()
{
    if (!isVisible())
        return; // nobody is asked before the map is seen
    std::vector<std::pair<double, MapTile>> seen;
    ForEachTile([&](const MapTile& tile, const QRect& place) {
        const QPointF way = QRectF(place).center() - QRectF(rect()).center();
        seen.emplace_back(std::hypot(way.x(), way.y()), tile);
    });
    std::ranges::sort(seen); // from the middle
    std::vector<MapTile> tiles, underneath;
    for (const auto& [distance, tile] : seen)
        if (std::ranges::find(tiles, tile) == tiles.end())
            tiles.push_back(tile);
    std::ranges::copy_if(tiles, std::back_inserter(underneath),
        [this](const MapTile& tile) { return !m_streets || !m_streets->Find(tile); });
    m_builtIn.SetScale(devicePixelRatioF());
    m_builtIn.Want(underneath);
    if (m_streets)
        m_streets->Want(tiles);
}

void CGeoTagMap::PaintTiles(QPainter& painter)
{
    // Part of one that shows more of the world, until the right one comes.
    const auto paintAncestor = [&painter](const CMapTiles& tiles, const MapTile& tile, const QRect& place) {
        for (int up = 1; up <= std::min(s_mostAncestors, tile.zoom); ++up)
            if (const QImage* const image = tiles.Find({tile.zoom - up, tile.x >> up, tile.y >> up})) {
                const double part = static_cast<double>(image->width()) / (1 << up);
                const int mask = (1 << up) - 1;
                painter.drawImage(
                    QRectF(place), *image, QRectF((tile.x & mask) * part, (tile.y & mask) * part, part, part));
                return true;
            }
        return false;
    };
    m_showsBuiltIn = false;
    ForEachTile([&](const MapTile& tile, const QRect& place) {
        if (const QImage* const street = m_streets ? m_streets->Find(tile) : nullptr)
            return painter.drawImage(place, *street);
        if (m_streets && m_streets->GetProblem().isEmpty() && paintAncestor(*m_streets, tile, place))
            return;
        m_showsBuiltIn = true;
        if (const QImage* const image = m_builtIn.Find(tile))
            painter.drawImage(place, *image);
        else
            paintAncestor(m_builtIn, tile, place);
    });
}

// ---- Markers

const GeoCluster* CGeoTagMap::GetCluster(int marker) const
{
    const auto& store = m_controller.GetStore();
    return store && marker >= 0 && marker < std::ssize(store->GetClusters())
        ? &store->GetClusters()[static_cast<size_t>(marker)]
        : nullptr;
}

QRectF CGeoTagMap::GetMarkerRect(const GeoCluster& cluster, QPointF at) const
{
    if (cluster.count == 1)
        return {at.x() - s_dotSize / 2, at.y() - s_dotSize / 2, s_dotSize, s_dotSize};
    const double text = QFontMetricsF(Look::Small()).horizontalAdvance(QLocale().toString(cluster.count));
    const double width = std::max(s_pillHeight, text + 14);
    return {at.x() - width / 2, at.y() - s_pillHeight / 2, width, s_pillHeight};
}

// Hollow: people have moved it, and its files don't know yet.
void CGeoTagMap::PaintMarker(QPainter& painter, const GeoCluster& cluster, QPointF at, bool isCurrent) const
{
    const QRectF rect = GetMarkerRect(cluster, at);
    const double radius = rect.height() / 2;
    const QColor colour = cluster.isSelected ? Look::Accent() : Look::Text();
    const QColor on = cluster.isSelected ? Look::OnAccent() : Look::Pane();
    painter.setPen(QPen(cluster.hasMoved ? colour : Look::Pane(), 2));
    painter.setBrush(cluster.hasMoved ? Look::Pane() : colour);
    painter.drawRoundedRect(rect, radius, radius);
    if (isCurrent) {
        painter.setPen(QPen(Look::Accent(), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(rect.adjusted(-4, -4, 4, 4), radius + 4, radius + 4);
    }
    if (cluster.count == 1)
        return;
    painter.setPen(cluster.hasMoved ? Look::Text() : on);
    painter.drawText(rect, Qt::AlignCenter, QLocale().toString(cluster.count));
}

void CGeoTagMap::PaintMarkers(QPainter& painter) const
{
    const auto& store = m_controller.GetStore();
    if (!store)
        return;
    painter.setFont(Look::Small());
    const bool isDragged = m_isDragging && m_pressed >= 0;
    const auto& clusters = store->GetClusters();
    for (int pass = 0; pass < 2; ++pass) // the selected ones above the others
        for (size_t i = 0; i < clusters.size(); ++i) {
            if (clusters[i].isSelected != (pass == 1) || (isDragged && m_pressed == static_cast<int>(i)))
                continue;
            m_script.ForEachPixel(clusters[i].at, s_markerMargin, [&](QPointF at) {
                PaintMarker(painter, clusters[i], at, hasFocus() && m_current == static_cast<int>(i));
            });
        }
    if (const GeoCluster* const cluster = isDragged ? GetCluster(m_pressed) : nullptr)
        PaintMarker(painter, *cluster, m_pointer, true);
}

QString CGeoTagMap::GetHint() const
{
    return m_controller.HasOnlyUnplaced()
        ? Str(168332, "None of these pictures has a place yet. Drag some here to give them one.")
        : QString();
}

void CGeoTagMap::PaintNotes(QPainter& painter) const
{
    painter.setFont(Look::Small());
    const auto paint = [&](const QString& text, Qt::Alignment where) {
        if (text.isEmpty())
            return;
        constexpr int margin = 6;
        const QRect room = rect().adjusted(2 * margin, margin, -2 * margin, -margin);
        QRectF box = painter.boundingRect(room, where | Qt::TextWordWrap, text);
        QColor ground = Look::Pane();
        ground.setAlphaF(.85F);
        Look::Box(painter, box.adjusted(-margin, -2, margin, 2), ground);
        painter.setPen(Look::Dim());
        painter.drawText(box, where | Qt::TextWordWrap, text);
    };
    const QString builtIn
        = m_showsBuiltIn && !m_builtIn.IsMissing() ? Str(168333, "Natural Earth, GeoNames") : QString();
    QStringList credits{m_streets ? m_credit : QString(), builtIn};
    credits.removeAll(QString());
    paint(credits.join(u" · "_s), Qt::AlignRight | Qt::AlignBottom);
    paint(m_streets ? m_streets->GetProblem() : QString(), Qt::AlignLeft | Qt::AlignTop);
    paint(m_builtIn.IsMissing() && m_showsBuiltIn ? Str(
              168334, "This copy of the program came without its own map. Building it again with a connection to the")
                                                  : GetHint(),
        Qt::AlignHCenter | Qt::AlignVCenter);
}

void CGeoTagMap::PaintControl(QPainter& painter)
{
    painter.fillRect(rect(), Look::Canvas());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    PaintTiles(painter);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintMarkers(painter);
    PaintNotes(painter);
}

// ---- Mouse and keys

bool CGeoTagMap::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && IsMapKey(*static_cast<QKeyEvent*>(event)))
        event->accept(); // else the arrows and signs would be the window's
    if (event->type() == QEvent::Show)
        QMetaObject::invokeMethod(this, &CGeoTagMap::WantTiles, Qt::QueuedConnection);
    return CThemedControl::event(event);
}

void CGeoTagMap::resizeEvent(QResizeEvent* event)
{
    CThemedControl::resizeEvent(event);
    m_script.ResizeMap(size());
}

int CGeoTagMap::FindMarker(QPointF at) const
{
    const auto& store = m_controller.GetStore();
    if (!store)
        return -1;
    const auto& clusters = store->GetClusters();
    int found = -1;
    double nearest = 0;
    for (size_t i = 0; i < clusters.size(); ++i)
        m_script.ForEachPixel(clusters[i].at, s_markerMargin, [&](QPointF middle) {
            const double distance = (middle - at).manhattanLength();
            if ((found < 0 || distance < nearest)
                && GetMarkerRect(clusters[i], middle).adjusted(-3, -3, 3, 3).contains(at)) {
                found = static_cast<int>(i);
                nearest = distance;
            }
        });
    return found;
}

void CGeoTagMap::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_isPressed = true;
    m_isDragging = false;
    m_pressed = FindMarker(event->position());
    m_pressedPicture = GetFirstPicture(m_pressed);
    m_pressedAt = m_pointer = event->position();
    m_card->hide();
}

void CGeoTagMap::mouseMoveEvent(QMouseEvent* event)
{
    const QPointF before = std::exchange(m_pointer, event->position());
    if (!m_isPressed) {
        setCursor(FindMarker(m_pointer) >= 0 ? Qt::PointingHandCursor : Qt::ArrowCursor);
        return;
    }
    if (!m_isDragging && (m_pointer - m_pressedAt).manhattanLength() < QApplication::startDragDistance())
        return;
    const QPointF from = std::exchange(m_isDragging, true) ? before : m_pressedAt;
    if (m_pressedPicture)
        update();
    else
        m_script.PanMapBy(m_pointer - from);
}

void CGeoTagMap::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !std::exchange(m_isPressed, false))
        return;
    const int marker = std::exchange(m_pressed, -1);
    const bool wasMarker = bool(std::exchange(m_pressedPicture, {}));
    if (!std::exchange(m_isDragging, false))
        OpenCard(marker);
    else if (wasMarker)
        MoveMarker(marker, event->position());
    update();
}

void CGeoTagMap::mouseDoubleClickEvent(QMouseEvent* event)
{
    const GeoCluster* const cluster = GetCluster(FindMarker(event->position()));
    m_card->hide();
    if (cluster)
        m_controller.SelectEntityFiles(m_controller.GetStore()->GetFiles(*cluster));
    else if (event->button() == Qt::LeftButton)
        m_script.ZoomMapIn(event->position());
}

void CGeoTagMap::wheelEvent(QWheelEvent* event)
{
    m_wheel += event->angleDelta().y();
    for (; m_wheel >= QWheelEvent::DefaultDeltasPerStep; m_wheel -= QWheelEvent::DefaultDeltasPerStep)
        m_script.ZoomMapIn(event->position());
    for (; m_wheel <= -QWheelEvent::DefaultDeltasPerStep; m_wheel += QWheelEvent::DefaultDeltasPerStep)
        m_script.ZoomMapOut(event->position());
    event->accept();
}

void CGeoTagMap::keyPressEvent(QKeyEvent* event)
{
    const QPointF middle = QRectF(rect()).center();
    const std::map<int, QPointF> ways{
        {Qt::Key_Left, {-1, 0}}, {Qt::Key_Right, {1, 0}}, {Qt::Key_Up, {0, -1}}, {Qt::Key_Down, {0, 1}}};
    if (!IsMapKey(*event)) {
        CThemedControl::keyPressEvent(event);
    } else if (const auto way = ways.find(event->key()); way != ways.end()) {
        const GeoCluster* const cluster = GetCluster(m_current);
        if (cluster && event->modifiers() & Qt::ShiftModifier)
            MoveMarker(m_current, m_script.GetPixel(cluster->at) + way->second * s_markerStep);
        else
            m_script.PanMapBy(way->second * -s_step);
    } else if (event->key() == Qt::Key_Plus || event->key() == Qt::Key_Equal) {
        m_script.ZoomMapIn(middle);
    } else if (event->key() == Qt::Key_Minus) {
        m_script.ZoomMapOut(middle);
    } else if (event->key() == Qt::Key_Home) {
        m_controller.FitMapToEntries(m_browser.GetEntries(EntrySource::Listing));
    } else if (event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown) {
        StepMarker(event->key() == Qt::Key_PageUp ? -1 : 1);
    } else {
        OpenCard(m_current);
    }
}

DirEntryRefCountPtr CGeoTagMap::GetFirstPicture(int marker) const
{
    const GeoCluster* const cluster = GetCluster(marker);
    return cluster ? m_controller.GetStore()->GetMember(*cluster, 0).entry : DirEntryRefCountPtr();
}

void CGeoTagMap::SetCurrent(int marker)
{
    m_current = marker;
    m_currentPicture = GetFirstPicture(marker);
    ShowNewValue();
}

QRect CGeoTagMap::RectOfCaption(const QString& text) const
{
    const auto& store = m_controller.GetStore();
    for (int i = 0; store && i < std::ssize(store->GetClusters()); ++i) {
        const GeoCluster& cluster = *GetCluster(i);
        for (int member = 0; member < cluster.count; ++member)
            if (store->GetMember(cluster, member).entry->GetDisplayName() == text)
                return GetMarkerRect(cluster, m_script.GetPixel(cluster.at)).toRect();
    }
    return {};
}

// From left to right through those in sight.
void CGeoTagMap::StepMarker(int direction)
{
    const auto& store = m_controller.GetStore();
    std::vector<std::pair<double, int>> seen;
    for (int i = 0; store && i < std::ssize(store->GetClusters()); ++i)
        if (const QPointF at = m_script.GetPixel(GetCluster(i)->at); QRectF(rect()).contains(at))
            seen.emplace_back(at.x(), i);
    if (seen.empty())
        return;
    std::ranges::sort(seen);
    const auto current = std::ranges::find(seen, m_current, &std::pair<double, int>::second);
    const auto count = std::ssize(seen);
    const auto next = current == seen.end() ? (direction > 0 ? 0 : count - 1)
                                            : (current - seen.begin() + direction + count) % count;
    SetCurrent(seen[static_cast<size_t>(next)].second);
}

void CGeoTagMap::OpenCard(int marker)
{
    if (const GeoCluster* const cluster = GetCluster(marker)) {
        SetCurrent(marker);
        m_card->Open(m_controller.GetStore()->GetFiles(*cluster), m_script.GetPixel(cluster->at).toPoint());
    }
}

void CGeoTagMap::MoveMarker(int marker, QPointF to)
{
    const GeoCluster* const cluster = GetCluster(marker);
    if (!cluster)
        return;
    const CDirRefTable all = m_controller.GetStore()->GetFiles(*cluster), files = all.Filter(CanTakeLocation);
    if (!files.IsEmpty())
        m_controller.PlaceFiles(files, m_script.GetGeoLocation(to));
    TellRefused(all.GetCount() - files.GetCount());
}

void CGeoTagMap::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu* const menu = m_browser.GetFrameWnd()->Actions().MakeMenu(u"OnMap"_s, this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(event->globalPos());
}

// ---- Files that are dropped

void CGeoTagMap::dragEnterEvent(QDragEnterEvent* event)
{
    const auto& plugIns = orv::PlugInManager::GetInstance();
    const QStringList paths = GetFilePaths(*event->mimeData());
    if (std::ranges::none_of(paths, [&](const QString& path) { return plugIns.HasDecoderForPath(path); }))
        return;
    m_filesAt = event->position().toPoint();
    m_followsFiles.start(s_edgeMs, this);
    event->acceptProposedAction();
}

// Never as a move: the other side would delete its files.
void CGeoTagMap::dragMoveEvent(QDragMoveEvent* event)
{
    m_filesAt = event->position().toPoint();
    event->setDropAction(event->possibleActions() & Qt::LinkAction ? Qt::LinkAction : Qt::CopyAction);
    event->accept();
}

void CGeoTagMap::dragLeaveEvent(QDragLeaveEvent*)
{
    m_followsFiles.stop();
}

void CGeoTagMap::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_followsFiles.timerId())
        return CThemedControl::timerEvent(event);
    const Qt::KeyboardModifiers keys = QApplication::queryKeyboardModifiers();
    if (keys & Qt::ControlModifier)
        return m_script.ZoomMapIn(m_filesAt);
    if (keys & Qt::ShiftModifier)
        return m_script.ZoomMapOut(m_filesAt);
    const QRect inside = rect().adjusted(s_edge, s_edge, -s_edge, -s_edge);
    if (inside.contains(m_filesAt))
        m_hasEntered = true;
    else if (!m_hasEntered)
        return; // it only crosses the edge on its way in
    else if (m_filesAt.x() < inside.left() || m_filesAt.x() > inside.right())
        m_script.PanMapBy(QPoint(m_filesAt.x() < inside.left() ? s_edgeStep : -s_edgeStep, 0));
    else
        m_script.PanMapBy(QPoint(0, m_filesAt.y() < inside.top() ? s_edgeStep : -s_edgeStep));
}

void CGeoTagMap::dropEvent(QDropEvent* event)
{
    m_followsFiles.stop();
    m_hasEntered = false;
    event->setDropAction(event->possibleActions() & Qt::LinkAction ? Qt::LinkAction : Qt::CopyAction);
    event->accept();
    PlaceAt(GetFilePaths(*event->mimeData()), m_script.GetGeoLocation(event->position()));
}

void CGeoTagMap::PlaceAt(const QStringList& paths, const GeoPosition& position)
{
    m_threads.Start(u"Find dropped files"_s, [=, this, port = m_port, data = m_browser.GetDataManager()](auto& quit) {
        CDirRefTable files;
        for (const QString& path : paths) {
            if (quit.IsQuitRequested())
                return;
            const DirEntryRefCountPtr entry = data->GetEntryForPath(path);
            if (entry && entry->GetAssetID(LoadMode::Catalog) > 0 && CanTakeLocation(*entry))
                files.Add(entry);
        }
        port.Post([=, this] {
            if (!files.IsEmpty())
                m_controller.PlaceFiles(files, position);
            TellRefused(static_cast<int>(paths.size()) - files.GetCount());
        });
    });
}

void CGeoTagMap::TellRefused(int count)
{
    if (count > 0)
        MirellMessageBox(window(),
            count == 1 ? Str(301, "One file can't store a location, so it wasn't placed")
                       : Str(302, "%1 files can't store a location, so they weren't").arg(count),
            MessageButtons::Ok, MessageIcon::Information);
}
