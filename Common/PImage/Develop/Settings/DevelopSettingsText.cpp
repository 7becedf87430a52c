#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"

#include "Common/Platform/Files.h"

#include <QPointF>
#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString OpeningTag(QStringView type, QStringView key)
{
    return u"<%1 id=\"%2\">"_s.arg(type, key);
}

// Null when there is none.
QStringView FindValue(QStringView text, QStringView type, QStringView key)
{
    const QString tag = OpeningTag(type, key);
    const qsizetype begin = text.indexOf(tag);
    const qsizetype end = begin < 0 ? -1 : text.indexOf(u"</%1>"_s.arg(type), begin);
    return end < 0 ? QStringView() : text.first(end).sliced(begin + tag.size());
}

} // namespace

int DevelopSettingsText::GetInt(QStringView key) const
{
    return FindValue(m_text, u"int", key).toInt();
}

bool DevelopSettingsText::Set(QStringView type, QStringView key, const QString& value)
{
    if (const QStringView old = FindValue(m_text, type, key); !old.isNull()) {
        m_text.replace(old.data() - m_text.constData(), old.size(), value);
        return true;
    }
    const qsizetype end = m_text.indexOf(u"</parameters>");
    if (end >= 0)
        m_text.insert(end, u"\t\t%1%2</%3>\n"_s.arg(OpeningTag(type, key), value, type));
    return end >= 0;
}

bool DevelopSettingsText::SetInt(QStringView key, int value)
{
    return Set(u"int", key, QString::number(value));
}

bool DevelopSettingsText::SetFloat(QStringView key, float value)
{
    return Set(u"float", key, QString::number(value, 'f', 6));
}

QSize DevelopSettingsText::GetCroppedSize() const
{
    return {GetInt(u"CroppedRotatedWidth"), GetInt(u"CroppedRotatedHeight")};
}

void DevelopSettingsText::SetCroppedSize(QSize size)
{
    SetInt(u"CroppedRotatedWidth", size.width());
    SetInt(u"CroppedRotatedHeight", size.height());
}

bool DevelopSettingsText::GetWhiteBalance(int& temperature, int& tint) const
{
    temperature = GetInt(u"WBTemperature");
    tint = GetInt(u"WBTint");
    return temperature != 0;
}

void DevelopSettingsText::SetWhiteBalance(int temperature, int tint)
{
    SetInt(u"ApplyWB", 1);
    SetInt(u"WBTemperature", temperature);
    SetInt(u"WBTint", tint);
    SetInt(u"UseMultipliersForAsShotWhiteBalance", 0);
}

void DevelopSettingsText::ResetGeometry()
{
    constexpr QPointF around[] = {{0, 0}, {0, 0.5}, {0, 1}, {0.5, 1}, {1, 1}, {1, 0.5}, {1, 0}, {0.5, 0}};
    for (int i = 0; i < 8; ++i) {
        SetFloat(u"Point%1_X"_s.arg(i), float(around[i].x()));
        SetFloat(u"Point%1_Y"_s.arg(i), float(around[i].y()));
    }
    for (const char16_t* key : {u"Straighten", u"Rotation", u"IsCropAreaDefined"})
        SetInt(key, 0);
    SetCroppedSize({0, 0});
}

QString DevelopSettingsText::LoadDefaultCurve(const QString& folder)
{
    const QByteArray bytes
        = ReadWholeFile(folder + u"/RAW Defaults/BrightnessContrastDefaultCurve.xml"_s).value_or(QByteArray());
    return QStringDecoder(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8))(bytes);
}

} // namespace orv
