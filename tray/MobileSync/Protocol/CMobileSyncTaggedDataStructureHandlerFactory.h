// CMobileSyncTaggedDataStructureHandlerFactory: makes the handler of a record, by its tag, for one connection.
#pragma once

#include "tray/MobileSync/Protocol/IMobileSyncTaggedDataStructureHandler.h"

#include <QHostAddress>

class CMobileSyncSessionManager;

class CMobileSyncTaggedDataStructureHandlerFactory {
public:
    CMobileSyncTaggedDataStructureHandlerFactory(
        std::shared_ptr<CMobileSyncSessionManager> manager, QHostAddress phone);

    // Null: there is no such tag, or its record may not stand here.
    [[nodiscard]] std::shared_ptr<IMobileSyncTaggedDataStructureHandler> CreateHandler(
        const QByteArray& tag, const IMobileSyncTaggedDataStructureHandler::Earlier& earlier) const;

private:
    std::shared_ptr<CMobileSyncSessionManager> m_manager;
    QHostAddress m_phone;
};
