// CColorMgtOptions: colour management: on or off, profiles, soft proofing.
//
// Image code sees only IColorManagementOptions and needs to know nothing of the settings store.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

#include <functional>

namespace orv {

class IColorManagementOptions {
public:
    virtual ~IColorManagementOptions() = default;

    virtual void SetInputProfile(const QString& path) = 0;
    virtual void SetProofProfile(const QString& path) = 0;
    virtual void SetEngine(int engine) = 0;
    virtual void SetProofIntent(int intent) = 0;
    virtual void SetEnabled(bool enabled) = 0;
    virtual void SetProofEnabled(bool enabled) = 0;
    virtual void SetPreviewEnabled(bool enabled) = 0;

    [[nodiscard]] virtual QString GetInputProfile() const = 0; // assumed for pictures without one
    [[nodiscard]] virtual QString GetProofProfile() const = 0;
    [[nodiscard]] virtual int GetEngine() const = 0;
    [[nodiscard]] virtual int GetProofIntent() const = 0;
    [[nodiscard]] virtual bool IsEnabled() const = 0;
    [[nodiscard]] virtual bool IsProofEnabled() const = 0;
    [[nodiscard]] virtual bool IsPreviewEnabled() const = 0;
    [[nodiscard]] bool IsPreviewColorManaged() const { return IsEnabled() && IsPreviewEnabled(); }
};

class CColorMgtOptions
    : public IColorManagementOptions
    , public COptionsTemplate {
public:
    explicit CColorMgtOptions(const QString& keyPath);

    Option<bool> enabled{this, "ColorMgt-Enabled", true};
    Option<bool> previewEnabled{this, "ColorMgt-EnabledPreview", true};
    Option<bool> proofEnabled{this, "ColorMgt-Proof", false};
    Option<QString> inputProfile{this, "ColorMgt-InputProfile", DefaultProfile()};
    Option<QString> proofProfile{this, "ColorMgt-ProofProfile", DefaultProfile()};
    Option<int> proofIntent{this, "ColorMgt-ProofIntent", 1};
    Option<int> engine{this, "ColorMgt-Color Management Engine", 0};

    // Where the sRGB profile lies; filled by the image core at start.
    static std::function<QString()> s_findDefaultProfile;

    void SetInputProfile(const QString& path) override { inputProfile = path; }
    void SetProofProfile(const QString& path) override { proofProfile = path; }
    void SetEngine(int number) override { engine = number; }
    void SetProofIntent(int intent) override { proofIntent = intent; }
    void SetEnabled(bool on) override { enabled = on; }
    void SetProofEnabled(bool on) override { proofEnabled = on; }
    void SetPreviewEnabled(bool on) override { previewEnabled = on; }
    [[nodiscard]] QString GetInputProfile() const override { return inputProfile; }
    [[nodiscard]] QString GetProofProfile() const override { return proofProfile; }
    [[nodiscard]] int GetEngine() const override { return engine; }
    [[nodiscard]] int GetProofIntent() const override { return proofIntent; }
    [[nodiscard]] bool IsEnabled() const override { return enabled; }
    [[nodiscard]] bool IsProofEnabled() const override { return proofEnabled; }
    [[nodiscard]] bool IsPreviewEnabled() const override { return previewEnabled; }

private:
    static QString DefaultProfile() { return s_findDefaultProfile ? s_findDefaultProfile() : QString(); }
};

} // namespace orv
