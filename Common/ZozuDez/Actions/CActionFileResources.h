// CActionFileResources: the files that travel with a script's document: watermarks, textures, pixels of layers.
//
// Whoever reads an action file fills it with the members that the document doesn't have itself; whoever writes one
// packs what the steps have put here.
#pragma once

#include <QByteArray>
#include <QString>

#include <map>

namespace orv {

class CActionFileResources {
public:
    // "3_NewLayer.tif": a file of the step with this index. The extension has its dot.
    [[nodiscard]] static QString MakeName(int stepIndex, const QString& name, const QString& extension)
    {
        return QString::number(stepIndex) + u'_' + name + extension;
    }

    void Put(const QString& name, const QByteArray& bytes) { m_files[name] = bytes; }
    // The first whose name begins so, without regard to case; empty when there is none.
    [[nodiscard]] std::pair<QString, QByteArray> Find(const QString& start) const;
    [[nodiscard]] const std::map<QString, QByteArray>& GetFiles() const { return m_files; }

private:
    std::map<QString, QByteArray> m_files;
};

} // namespace orv
