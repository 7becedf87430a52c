// CActionRecorder: turns what happens in an edit session into the steps of a script, from Start to Stop.
//
// The steps are always those that lead from the picture at the start to the one on the screen: undo takes some out, and
// redo puts them back.
#pragma once

#include "Common/ZozuDez/Actions/CActionScriptStep.h"

#include <QObject>
#include <QStringList>

#include <map>

namespace orv {

class CEditMgr;

class CActionRecorder final : public QObject {
    Q_OBJECT

public:
    explicit CActionRecorder(CEditMgr& session); // which outlives it
    ~CActionRecorder() override;

    void Start();
    void Stop(); // the steps stay until the next Start
    [[nodiscard]] bool IsRecording() const { return m_isRecording; }
    [[nodiscard]] const ActionSteps& GetSteps() const { return m_steps; }
    // What was done but can't be recorded, such as liquify, by its name.
    [[nodiscard]] const QStringList& GetMissing() const { return m_missing; }

Q_SIGNALS:
    void StepsChanged();

private:
    void Update();

    CEditMgr& m_session;
    bool m_isRecording = false;
    std::vector<uint64_t> m_past; // the states of the history at the start
    std::map<EditActionPtr, ActionStepPtr> m_made;
    ActionSteps m_steps;
    QStringList m_missing;
};

} // namespace orv
