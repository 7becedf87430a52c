// CXmlPart: an XML text that another program has written, and in which a few places are changed. All else stays to the
// letter.
//
//     Result<CXmlPart> part = CXmlPart::Parse(bytes);
//     part->InsertAtEnd(*part->Find(u"sldIdLst"), text);     a text that declares its own namespaces
//     part->ToUtf8()
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QXmlStreamAttributes>

#include <vector>

class CXmlPart {
public:
    struct Element {
        QString name; // without its prefix
        QXmlStreamAttributes attributes;
        int parent = -1;                     // its index
        qsizetype begin = 0, end = 0;        // in the text
        qsizetype inside = 0, insideEnd = 0; // both the same as `end` when it is "<name/>"
    };

    [[nodiscard]] static orv::Result<CXmlPart> Parse(const QByteArray& bytes);

    // Each after the one that holds it; the first is the root.
    [[nodiscard]] const std::vector<Element>& GetElements() const { return m_elements; }
    [[nodiscard]] const Element& GetRoot() const { return m_elements.front(); }
    [[nodiscard]] const Element* Find(QStringView name) const; // the first below the root itself

    // Places are those of the text as it was read.
    void InsertAtEnd(const Element& element, const QString& text) { Insert(element, text, false); }
    void InsertAtBegin(const Element& element, const QString& text) { Insert(element, text, true); }
    void InsertAfter(const Element& element, const QString& text) { Replace(element.end, element.end, text); }
    void Remove(const Element& element) { Replace(element.begin, element.end, {}); }

    [[nodiscard]] QByteArray ToUtf8() const;

private:
    struct Edit {
        qsizetype begin, end;
        QString text;
    };
    void Insert(const Element& element, const QString& text, bool atBegin);
    void Replace(qsizetype begin, qsizetype end, const QString& text) { m_edits.push_back({begin, end, text}); }

    QString m_text;
    std::vector<Element> m_elements;
    std::vector<Edit> m_edits;
};

[[nodiscard]] QString EscapeXml(const QString& text); // and leaves out what XML can't hold
