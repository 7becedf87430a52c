// CPortalRequest: asks the desktop's portal for something about which it may ask the person first.
//
//     CPortalRequest::Ask(this, u"Screenshot"_s, u"PickColor"_s, {QString()}, {}, [this](const auto& answer) { … });
//
// The answer comes once, on the owner's thread, which needs an event loop; never when the owner goes first. Failures
// are ECANCELED when the person said no, ENOTSUP when the desktop has no such portal, and EIO when it couldn't.
#pragma once

#include "Common/Base/Result.h"

#include <QObject>
#include <QVariantMap>

#include <functional>

namespace orv {

class CPortalRequest : public QObject {
    Q_OBJECT

public:
    using Answer = std::function<void(const Result<QVariantMap>&)>;
    // The options are the last argument of every such method.
    static void Ask(QObject* owner, const QString& interface, const QString& method, const QVariantList& arguments,
        QVariantMap options, Answer answer);

private Q_SLOTS:
    void OnResponse(uint response, const QVariantMap& results);

private:
    CPortalRequest(QObject* owner, Answer answer);
    void End(const Result<QVariantMap>& answer);

    Answer m_answer;
};

} // namespace orv
