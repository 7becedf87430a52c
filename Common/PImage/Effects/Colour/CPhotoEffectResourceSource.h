// CPhotoEffectResourceSource: the ready-made looks, in the order in which they are offered. Any thread may ask.
#pragma once

#include <QString>

#include <memory>

namespace orv {

class CColourCube;

class CPhotoEffectResourceSource {
public:
    static constexpr int Count = 21;

    struct Entry {
        QString name; // under which documents and commands store it
        QString displayName;
    };

    [[nodiscard]] static Entry GetEntry(int index);     // empty for another number
    [[nodiscard]] static int IndexOf(QStringView name); // the first for a name that none has

    // Made when it is first asked for. Null for another number.
    [[nodiscard]] static std::shared_ptr<const CColourCube> LoadLookupTable(int index);
};

} // namespace orv
