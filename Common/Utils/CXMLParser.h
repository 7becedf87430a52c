// CXMLParser and CXMLNode: the small documents in which actions, presets and layer settings keep their values.
//
// Not a general XML processor: it reads what it writes (a declaration, nested elements, attributes in double
// quotes, text with three escapes) and writes it on one line. The layout is part of the users' files: keep it to
// the byte. Hostile texts are refused (depth) and never cost more than their length.
#pragma once

#include "Common/Base/Values.h"

#include <QByteArray>
#include <QPoint>
#include <QPointF>
#include <QString>

#include <memory>
#include <span>
#include <vector>

namespace orv {

struct CXMLAttribute {
    QString name, value;
};

class CXMLNode {
public:
    explicit CXMLNode(const QString& name)
        : m_name(name)
    {
    }
    CXMLNode(const CXMLNode&) = delete;
    CXMLNode& operator=(const CXMLNode&) = delete;

    [[nodiscard]] const QString& Name() const { return m_name; }
    [[nodiscard]] const QString& Text() const { return m_text; } // null when it has none
    void SetText(const QString& text) { m_text = text; }
    [[nodiscard]] bool IsDeclaration() const { return m_isDeclaration; }
    [[nodiscard]] std::unique_ptr<CXMLNode> Clone() const;

    // Children. Pointers belong to this node and live as long as the child. Names are compared exactly.
    CXMLNode* AddChild(const QString& name);
    CXMLNode* AddChildNode(std::unique_ptr<CXMLNode> child);
    [[nodiscard]] CXMLNode* FindChild(QStringView name) const;
    [[nodiscard]] CXMLNode* FindChildByAttribute(QStringView name, QStringView attribute, QStringView value) const;
    [[nodiscard]] const std::vector<std::unique_ptr<CXMLNode>>& GetChildren() const { return m_children; }
    [[nodiscard]] std::vector<CXMLNode*> GetChildrenNamed(QStringView name) const;
    void RemoveChild(QStringView name); // the first one
    void RemoveChild(const CXMLNode* child);

    // Attributes: values are written as they stand, so neither " nor > may be in them.
    void AddAttribute(const QString& name, const QString& value);
    [[nodiscard]] CXMLAttribute* FindAttribute(QStringView name);
    [[nodiscard]] const CXMLAttribute* FindAttribute(QStringView name) const;
    [[nodiscard]] const std::vector<CXMLAttribute>& GetAttributes() const { return m_attributes; }

    // Typed values. Writers add a child (or an attribute) and answer it; readers answer false and leave the
    // output alone when the child or its text is missing.
    CXMLNode* AddChildText(const QString& name, const QString& text);
    CXMLNode* AddChildInt(const QString& name, int32_t value);
    CXMLNode* AddChildUInt(const QString& name, uint32_t value);
    CXMLNode* AddChildByte(const QString& name, uint8_t value); // switches too
    CXMLNode* AddChildDouble(const QString& name, double value);
    CXMLNode* AddChildGuid(const QString& name, const Guid& value);
    CXMLNode* AddChildBase64(const QString& name, const QString& text); // for texts with any character
    CXMLNode* AddChildPoint(const QString& name, QPoint value);
    CXMLNode* AddChildPointD(const QString& name, QPointF value);
    CXMLNode* AddChildRect(const QString& name, const Rect& value);
    void AddAttributeInt(const QString& name, int32_t value);
    void AddAttributeUInt(const QString& name, uint32_t value);
    void AddAttributeDouble(const QString& name, double value);
    void SetVersionAttribute(uint32_t major, uint32_t minor);
    void SetBase64Text(QByteArrayView bytes);

    bool GetChildText(QStringView name, QString& text) const;
    bool GetChildInt(QStringView name, int32_t& value) const;
    bool GetChildUInt(QStringView name, uint32_t& value) const; // 0x10 and 010 count as they do in C
    bool GetChildByte(QStringView name, uint8_t& value) const;
    bool GetChildBool(QStringView name, bool& value) const;
    bool GetChildFloat(QStringView name, float& value) const;
    bool GetChildDouble(QStringView name, double& value) const;
    bool GetChildGuid(QStringView name, Guid& value) const; // a malformed one gives zeros and false
    bool GetChildBase64(QStringView name, QString& text) const;
    bool GetChildPoint(QStringView name, QPoint& value) const;
    bool GetChildPointD(QStringView name, QPointF& value) const;
    bool GetChildRect(QStringView name, Rect& value) const;
    bool GetAttributeText(QStringView name, QString& text) const;
    bool GetAttributeInt(QStringView name, int32_t& value) const;
    bool GetAttributeUInt(QStringView name, uint32_t& value) const;
    bool GetAttributeFloat(QStringView name, float& value) const;
    [[nodiscard]] QByteArray GetBinary() const; // of this element's Base64 text; empty when there is none

    // False for a document of a newer format than the caller knows.
    bool GetVersion(uint32_t& major, uint32_t& minor) const;
    bool CheckVersion(uint32_t highestMajor, uint32_t& major, uint32_t& minor) const;

    // Tables: an element with its size and one "Value" for each entry. Short ones of numbers leave zeros out.
    void AddIntTable(const QString& name, std::span<const int32_t> values);
    void AddFloatTable(const QString& name, std::span<const float> values);
    void AddDoubleTable(const QString& name, std::span<const double> values);
    void AddFloatTableDense(const QString& name, std::span<const float> values);
    void AddByteTable(const QString& name, std::span<const uint8_t> values);
    bool GetIntTable(QStringView name, std::vector<int32_t>& values) const;
    bool GetFloatTable(QStringView name, std::vector<float>& values) const;
    bool GetDoubleTable(QStringView name, std::vector<double>& values) const;
    bool GetByteTable(QStringView name, std::span<uint8_t> values) const; // of exactly this size

    // Points without an element around them, all with the same name, ordered by their "Index".
    void AddIndexedPoints(const QString& name, std::span<const QPoint> points);
    void AddIndexedPointsD(const QString& name, std::span<const QPointF> points);
    bool GetIndexedPoints(QStringView name, std::vector<QPoint>& points) const;
    bool GetIndexedPointsD(QStringView name, std::vector<QPointF>& points) const;

private:
    friend class CXMLParser;

    [[nodiscard]] const QString* ChildText(QStringView name) const;
    template<typename T, typename Write>
    void AddTable(const QString& name, std::span<const T> values, bool withZeros, Write write);
    template<typename T, typename Read>
    bool GetTable(QStringView name, std::vector<T>& values, Read read) const;

    QString m_name, m_text;
    std::vector<CXMLAttribute> m_attributes;
    std::vector<std::unique_ptr<CXMLNode>> m_children;
    bool m_isDeclaration = false;
};

class CXMLParser {
public:
    virtual ~CXMLParser() = default;

    // True when there is a root element. A text that can't be read leaves the document as it was.
    bool Parse(QStringView text);
    bool ParseUtf8(QByteArrayView bytes); // a mark at the beginning is skipped

    // The root of a document with a declaration is that declaration; the top element is its child.
    void CreateDocument();
    [[nodiscard]] CXMLNode* GetRoot() const { return m_root.get(); }
    void SetRoot(std::unique_ptr<CXMLNode> root) { m_root = std::move(root); }

    [[nodiscard]] QString ToString(const CXMLNode* node = nullptr) const; // the whole document without a node
    [[nodiscard]] QByteArray ToUtf8() const { return ToString().toUtf8(); }

protected:
    // May replace an element's text while it is read.
    virtual bool TranslateText(const QString& /*text*/, QString& /*translated*/) { return false; }

private:
    std::unique_ptr<CXMLNode> m_root;
};

} // namespace orv
