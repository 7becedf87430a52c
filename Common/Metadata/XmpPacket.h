// XmpPacket: an XMP packet as a tree of properties.
//
// Properties are named by namespace and path: XmpPacket::Photoshop and "City"; a field of a structure or an item of a
// list stands behind its parent, "CreatorContactInfo/Iptc4xmpCore:CiAdrCity", "RegionList[2]/mwg-rs:Name". Whatever
// this program doesn't know stays in the packet.
#pragma once

#include <QByteArray>
#include <QStringList>

#include <memory>
#include <optional>

struct _Xmp; // the library's tree

class XmpPacket {
public:
    // Namespaces.
    static const char Own[], OwnPreset[];
    static const char DublinCore[], Photoshop[], IptcCore[], Rights[], Basic[], Tiff[], Exif[], FaceRegions[];

    enum class ListKind { Unordered, Ordered };

    XmpPacket(); // without properties
    // Nothing when it can't be read: such a packet is better left alone.
    [[nodiscard]] static std::optional<XmpPacket> Parse(const QByteArray& packet);
    [[nodiscard]] QByteArray Serialize() const;

    [[nodiscard]] bool IsEmpty() const;
    [[nodiscard]] bool Has(const char* nameSpace, const char* path) const;
    [[nodiscard]] bool HasNameSpace(const char* nameSpace) const;
    [[nodiscard]] bool HasAllOf(const XmpPacket& other) const; // its properties, whatever they say here
    [[nodiscard]] bool IsStructure(const char* nameSpace, const char* path) const; // only one has room for fields

    // Of a list the first item, of texts in several languages the standard one. Empty when there is none.
    [[nodiscard]] QString GetText(const char* nameSpace, const char* path) const;
    // A single text counts as a list of one.
    [[nodiscard]] QStringList GetTexts(const char* nameSpace, const char* path) const;

    void SetText(const char* nameSpace, const char* path, const QString& text);
    void SetTexts(const char* nameSpace, const char* path, const QStringList& texts, ListKind kind);
    void SetStandardLanguage(const char* nameSpace, const char* path, const QString& text); // other languages stay
    void AddStructure(const char* nameSpace, const char* list); // an empty one, at the end of an unordered list
    void AddItem(const char* nameSpace, const char* list, const XmpPacket& other, int number); // with all that is in it
    void Remove(const char* nameSpace, const char* path);
    void RemoveNameSpace(const char* nameSpace); // also what this program doesn't know

private:
    struct Free {
        void operator()(_Xmp* tree) const;
    };

    std::unique_ptr<_Xmp, Free> m_tree;
};
