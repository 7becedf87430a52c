// CActionFileResources: the files that travel with a script's document: watermarks, textures, pixels of layers.
//
// Whoever reads an action file fills it with the members that the document doesn't have itself; whoever writes one
// packs what the steps have put here.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <map>

namespace orv {

class CActionFileResources {
public:
    // "3_NewLayer.tif": a file of the step with this index. The extension has its dot.
    [[nodiscard]] static QString MakeName(int stepIndex, const QString& name, const QString& extension)
    {
        return QString::number(stepIndex) + u'_' + name + extension;
    }

    // Unpacked each time that somebody needs it: all actions together would fill the memory. On any thread; no bytes
    // when it is damaged.
    using File = std::function<QByteArray()>;

    void Put(const QString& name, File file) { m_files[name] = std::move(file); }
    // The first whose name begins so, without regard to case; empty when there is none.
    [[nodiscard]] std::pair<QString, File> Find(const QString& start) const;
    [[nodiscard]] const std::map<QString, File>& GetFiles() const { return m_files; }

private:
    std::map<QString, File> m_files;
};

} // namespace orv
