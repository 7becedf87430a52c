// CGeoTagMap: the map of a window: tiles, the markers of its pictures, and all that mouse and keys do with them.
//
// Drag the map, or a marker to give its pictures another place. A click opens the card of a marker, a double click
// selects its files. Files that are dropped here get the place under the pointer.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/GeoTag/CGeoTagController.h"
#include "Products/Mirell/GeoTag/CGeoTagScript.h"
#include "Products/Mirell/GeoTag/CMapTiles.h"

#include <QBasicTimer>

class CGeoTagCard;
class CStreetTiles;

class CGeoTagMap : public CThemedControl {
    Q_OBJECT

public:
    explicit CGeoTagMap(IBrowser& browser);
    ~CGeoTagMap() override;

    [[nodiscard]] CGeoTagScript& Script() { return m_script; }
    [[nodiscard]] CGeoTagController& Controller() { return m_controller; }
    void ApplyServices(); // other settings
    [[nodiscard]] QString GetValueText() const override;
    Q_INVOKABLE QRect RectOfCaption(const QString& text) const; // of the marker with the picture of this name

protected:
    void PaintControl(QPainter& painter) override;
    void OnThemeChanged() override { m_builtIn.OnThemeChanged(); }
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void OnMarkersChanged();
    void Describe();
    // Every tile in sight, and where it stands: at a low zoom the world may be there several times.
    void ForEachTile(const std::function<void(const MapTile& tile, const QRect& place)>& visit) const;
    void WantTiles();
    void PaintTiles(QPainter& painter);
    void PaintMarkers(QPainter& painter) const;
    void PaintMarker(QPainter& painter, const GeoCluster& cluster, QPointF at, bool isCurrent) const;
    void PaintNotes(QPainter& painter) const;
    [[nodiscard]] QString GetHint() const;

    [[nodiscard]] QRectF GetMarkerRect(const GeoCluster& cluster, QPointF at) const;
    [[nodiscard]] const GeoCluster* GetCluster(int marker) const; // null when it isn't there
    [[nodiscard]] int FindMarker(QPointF at) const;               // -1: none
    [[nodiscard]] DirEntryRefCountPtr GetFirstPicture(int marker) const;
    void SetCurrent(int marker);
    void StepMarker(int direction);
    void OpenCard(int marker);
    void MoveMarker(int marker, QPointF to);
    void PlaceAt(const QStringList& paths, const GeoPosition& position);
    void TellRefused(int count);

    IBrowser& m_browser;
    CGeoTagScript m_script;
    CGeoTagController m_controller;
    CBuiltInTiles m_builtIn;
    std::unique_ptr<CStreetTiles> m_streets; // once they are wanted
    QString m_credit;                        // to their makers
    bool m_showsBuiltIn = false;             // somewhere, since the last paint
    CGeoTagCard* m_card;

    // Markers get other numbers whenever something changes; their first pictures tell which they were.
    int m_current = -1; // the one that the keys mean
    int m_pressed = -1; // the one under the button
    DirEntryRefCountPtr m_currentPicture, m_pressedPicture;
    bool m_isPressed = false, m_isDragging = false;
    QPointF m_pressedAt, m_pointer;
    int m_wheel = 0;

    bool m_hasEntered = false; // files that are dragged have been well inside
    QPoint m_filesAt;
    QBasicTimer m_followsFiles;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
