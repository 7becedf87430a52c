// ItemId: names a folder, a file or a virtual place of the folder tree: file:///home/ann/Pictures, mirell:devices.
//
// A value that can be stored, compared and sent. Virtual places have schemes of their own.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

namespace orv {

class ItemId {
public:
    ItemId() = default; // names nothing

    [[nodiscard]] static ItemId FromPath(const QString& path);  // in the form of FileName.h
    [[nodiscard]] static ItemId FromUrl(const QByteArray& url); // percent-encoded; empty when it is no URL
    [[nodiscard]] static ItemId FromStored(const QByteArray& bytes) { return FromUrl(bytes); } // of a setting

    [[nodiscard]] bool IsEmpty() const { return m_url.isEmpty(); }
    [[nodiscard]] bool IsPath() const { return m_url.startsWith("file://"); }
    [[nodiscard]] QString Path() const; // empty for virtual places
    [[nodiscard]] const QByteArray& Url() const { return m_url; }
    [[nodiscard]] QByteArray Stored() const { return IsEmpty() ? QByteArray(1, '\0') : m_url; }

    [[nodiscard]] ItemId Child(const QString& name) const;
    [[nodiscard]] ItemId Parent() const; // empty at the top
    [[nodiscard]] QString LastName() const;

    bool operator==(const ItemId& other) const = default;
    friend size_t qHash(const ItemId& id, size_t seed = 0) { return qHash(id.m_url, seed); }

private:
    QByteArray m_url; // without a slash at the end, except for a root
};

} // namespace orv
