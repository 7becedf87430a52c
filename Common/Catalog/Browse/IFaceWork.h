// IFaceWork: what browses and scans ask of the people's side of the program, which lies above the catalog.
//
// Common/Faces/CCatalogPeople is the one there is; without it no faces are looked for. Any thread may call everything,
// and nothing here waits for a picture.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QRectF>

#include <functional>
#include <memory>

class IFaceWork {
public:
    virtual ~IFaceWork() = default;

    // Compared with the catalog. `isNew`: they were read and stored, so what they say of faces counts, too.
    virtual void OnFilesScanned(const CDirRefTable& files, bool isNew) = 0;
    // By a person: what was moved or renamed is among both. Of what others did, only pictures that have their records
    // again, in `written`.
    virtual void OnFilesChanged(const CDirRefTable& gone, const CDirRefTable& written) = 0;
    // By full quarters, clockwise; its faces go with it. On the worker that did it.
    virtual void OnPictureTurned(const DirEntryRefCountPtr& entry, int degrees) = 0;
    // Developed in another way, or edited; its faces go where the pixels went. On the worker that did it. Places count
    // from the top left corner, in parts of the picture.
    using PlaceMove = std::function<QRectF(const QRectF& place)>;
    virtual void OnPixelsMoved(const DirEntryRefCountPtr& entry, const PlaceMove& move) = 0;
    // Written anew by this program: its faces may lie elsewhere.
    virtual void OnPixelsChanged(const CDirRefTable& pictures) = 0;
    virtual void MakeThumbnails(const DirEntryRefCountPtr& entry) = 0; // its faces have none

    // Searching for faces steps aside for people who wait. These nest.
    virtual void Suspend() = 0;
    virtual void Resume() = 0;
};

class CFaceWorkPause {
public:
    explicit CFaceWorkPause(std::shared_ptr<IFaceWork> work)
        : m_work(std::move(work))
    {
        if (m_work)
            m_work->Suspend();
    }
    ~CFaceWorkPause()
    {
        if (m_work)
            m_work->Resume();
    }
    CFaceWorkPause(const CFaceWorkPause&) = delete;
    CFaceWorkPause& operator=(const CFaceWorkPause&) = delete;

private:
    const std::shared_ptr<IFaceWork> m_work;
};
