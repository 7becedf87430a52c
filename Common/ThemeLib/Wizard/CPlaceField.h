// CPlaceField: the file or folder that a wizard writes or reads: typed or chosen.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"

#include <QStringList>
#include <QWidget>

class QLineEdit;

class CPlaceField : public QWidget {
    Q_OBJECT

public:
    enum class Kind { NewFile, OldFile, Folder };
    // The extension, "pdf", is that of a new file; the filter, "PDF files (*.pdf)", is for the dialog.
    explicit CPlaceField(Kind kind, const QString& extension = {}, const QString& filter = {});
    ~CPlaceField() override;

    void SetPath(const QString& path);
    void Suggest(const QString& path); // becomes a free one once its disk has answered: the window doesn't wait
    [[nodiscard]] QString GetPath() const; // a file with its extension

    // When the page is left. Missing folders are made, and a file is replaced, only when the person agrees. False: the
    // page stays, and the person knows why. Folders into which nothing came go with the field.
    [[nodiscard]] bool Check();

Q_SIGNALS:
    void Changed();

private:
    void Browse();
    bool Refuse(const QString& problem);

    const Kind m_kind;
    const QString m_extension, m_filter;
    QLineEdit* m_edit;
    QString m_path; // may have letters that no edit shows
    QStringList m_made;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the work ends first
};
