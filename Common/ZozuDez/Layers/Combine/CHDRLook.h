// CHDRLook: a small picture of an HDR merge, and the style that it gets.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/ZozuDez/Layers/Combine/LayerFusion.h"

#include <QWidget>

class QComboBox;
class QLabel;

namespace orv {

class CHDRLook : public QWidget {
public:
    CHDRLook(LayerFusion fusion, QString refusal); // what people read where nothing can be merged

    void Show(const LayerFusion::Images& pictures, bool aligns); // fewer than two: nothing
    [[nodiscard]] std::optional<LayerFusion::ToneStyle> GetStyle() const;

private:
    struct Merge {
        LayerFusion::Images pictures;
        bool aligns = false;
        CDIBPtr merged; // small; null until it is there

        [[nodiscard]] bool IsOf(const Merge& other) const
        {
            return pictures == other.pictures && aligns == other.aligns;
        }
    };
    void Update();
    void ShowResult(const Merge& merge, const QImage& styled);

    const LayerFusion m_fusion;
    const QString m_refusal;
    QComboBox* m_styles;
    QLabel* m_preview;
    Merge m_wanted;
    std::vector<Merge> m_known;     // another style needs no other merge
    int m_count = 0;                // tells the newest preview from those that come late
    CancellableTaskRunner m_runner; // last: its tasks post to this object
};

} // namespace orv
