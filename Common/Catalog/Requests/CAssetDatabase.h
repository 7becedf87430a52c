// CAssetDatabase: names a catalog in requests. CLocalDatabase: one that this program opens itself.
//
// A value that costs nothing; every thread may have its own. While it carries a held connection, all its requests
// run on that one, one after the other.
#pragma once

#include <QString>

class CDBConnection;
class CProtocols;

class CAssetDatabase {
public:
    CAssetDatabase(QString folder, CProtocols& protocol)
        : m_folder(std::move(folder))
        , m_pProtocol(&protocol)
    {
    }

    [[nodiscard]] const QString& GetPath() const { return m_folder; }
    [[nodiscard]] CProtocols& Protocol() const { return *m_pProtocol; }

    [[nodiscard]] CDBConnection* GetConnection() const { return m_pHeld; }
    void SetConnection(CDBConnection* held) { m_pHeld = held; }
    void ClearConnection() { m_pHeld = nullptr; }

private:
    QString m_folder;
    CProtocols* m_pProtocol;
    CDBConnection* m_pHeld = nullptr; // the connection manager's
};

class CLocalDatabase : public CAssetDatabase {
public:
    explicit CLocalDatabase(QString folder);
};
