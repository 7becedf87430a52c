// ImageSource: where the encoded bytes of an image come from: a file, a block of memory, or what others derive.
//
// One thread uses a source at a time: the one that decodes its image.
#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>

#include <memory>

namespace orv {

class ImageSource {
public:
    virtual ~ImageSource() = default;

    virtual bool Open() { return true; }
    virtual void Close() { }

    // The bytes while it is open: a descriptor to read from, else a block of memory.
    [[nodiscard]] virtual int Descriptor() const { return -1; }
    [[nodiscard]] virtual QByteArrayView Data() const { return {}; }

    // A path (form of FileName.h), or a mere name for bytes that lie in no file.
    [[nodiscard]] virtual QString GetName() const { return {}; }
    virtual void SetName(const QString& /*name*/) { }
    [[nodiscard]] virtual bool IsFile() const { return false; }

    // The format is taken from the name's extension, without opening the source.
    [[nodiscard]] virtual bool IsFormatFromName() const { return false; }
};

class FileImageSource : public ImageSource {
public:
    explicit FileImageSource(QString path)
        : m_path(std::move(path))
    {
    }

    bool Open() override;
    void Close() override { m_file.reset(); }
    [[nodiscard]] int Descriptor() const override { return m_file ? m_file->handle() : -1; }
    [[nodiscard]] QString GetName() const override { return m_path; }
    void SetName(const QString& name) override { m_path = name; }
    [[nodiscard]] bool IsFile() const override { return true; }

private:
    QString m_path;
    std::unique_ptr<QFile> m_file;
};

class MemoryImageSource : public ImageSource {
public:
    // QByteArray::fromRawData spares the copy of bytes that outlive the source.
    MemoryImageSource(QString name, QByteArray data, bool nameGivesFormat = false)
        : m_name(std::move(name))
        , m_data(std::move(data))
        , m_nameGivesFormat(nameGivesFormat)
    {
    }

    [[nodiscard]] QByteArrayView Data() const override { return m_data; }
    [[nodiscard]] QString GetName() const override { return m_name; }
    [[nodiscard]] bool IsFormatFromName() const override { return m_nameGivesFormat; }

private:
    QString m_name;
    QByteArray m_data;
    bool m_nameGivesFormat;
};

} // namespace orv
