// Descriptors of faces as the catalog keeps them: the form in which dlib writes a matrix of 128 rows and one column.
#pragma once

#include "Common/Vision/IFaceNetworks.h"

#include <QByteArray>

#include <optional>

using orv::FaceDescriptor;

[[nodiscard]] QByteArray PackDescriptor(const FaceDescriptor& descriptor);
[[nodiscard]] std::optional<FaceDescriptor> UnpackDescriptor(const QByteArray& stored); // nothing when it is damaged

// FNV-1a of the values with ten digits behind the point: by it catalogs find equal descriptors of each other.
[[nodiscard]] uint64_t HashDescriptor(const FaceDescriptor& descriptor);

// The same face of the same picture. The networks' results move a little with the number of threads.
constexpr float SameValue = 1e-4F;
[[nodiscard]] bool IsSameDescriptor(const FaceDescriptor& one, const FaceDescriptor& other);
[[nodiscard]] double GetDistance(const FaceDescriptor& one, const FaceDescriptor& other);
