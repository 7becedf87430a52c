// Changes of the groups of unnamed faces. They keep the rules of FaceClusters: a descriptor stands in one item only, an
// item has faces, each once, and no group but the first is empty.
#pragma once

#include "Common/Faces/CFaceRecognitionClusteringManager.h"

void RemoveDescriptors(FaceClusters& clusters, const CDBIDSet& descriptorIDs);
void RemoveFaces(FaceClusters& clusters, const std::function<bool(const CDBFaceRelatedInfo&)>& goes);
// New descriptors join the single faces.
void AddDescriptorFaces(FaceClusters& clusters, const CDBFacesByDescriptor& faces);
