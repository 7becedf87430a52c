// COptionsDlgTemplate: a page of the Options dialog. A control is one line:
//
//     page.AddCheck(Str(…), page.Bind(&CFileListOptions::showGrid));
//     page.EnabledBy(page.AddCheck(Str(…), page.Bind(&CFileListOptions::showTipThumbs)), tips);
//
// Controls show and change working copies. Nothing else changes before Save, and then only what was changed here.
#pragma once

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Shell/OptionsChange.h"

class IBrowser;

// A working copy, or a view of one.
template<typename T>
struct PageValue {
    std::function<T()> get;
    std::function<void(const T&)> set;
};

[[nodiscard]] PageValue<bool> Not(const PageValue<bool>& value);
[[nodiscard]] PageValue<bool> Bit(const PageValue<int>& bits, int bit); // the others stay as they are
[[nodiscard]] PageValue<bool> Is(const PageValue<int>& value, int on, int off);
[[nodiscard]] PageValue<int> AsNumber(const PageValue<bool>& value);
[[nodiscard]] PageValue<QString> AsPath(const PageValue<orv::ItemId>& place, const QString& whenEmpty);

// The same, and `then` after each change by a control.
template<typename T>
[[nodiscard]] PageValue<T> Then(const PageValue<T>& value, std::function<void()> then)
{
    return {value.get, [=](const T& next) {
                value.set(next);
                then();
            }};
}

class COptionsDlgTemplate : public CFormPage {
public:
    // How a value is kept that is no plain setting of a group. `store` may be called for several COptions.
    template<typename T>
    struct Storage {
        std::function<T(orv::COptions&)> load;
        std::function<void(orv::COptions&, const T&)> store;
        std::optional<T> usual; // nothing: "Reset all" leaves it
        uint64_t alsoChanges = 0;
    };

    struct Choice {
        QString text;
        int value;
    };

    COptionsDlgTemplate(orv::COptions& options, IBrowser* browser, uint64_t changeBits);

    [[nodiscard]] orv::COptions& Options() const { return m_options; } // to read from
    [[nodiscard]] IBrowser* Browser() const { return m_pBrowser; }     // that opened the dialog; null in tests

    // Once for each setting. `alsoChanges`: bits of OptionsChanged beside the page's own.
    template<typename Group, typename T>
    PageValue<T> Bind(orv::Option<T> Group::*setting, uint64_t alsoChanges = 0)
    {
        return Bind(Storage<T>{[=](orv::COptions& from) { return ((*from.Get<Group>().Lock()).*setting).Get(); },
                        [=](orv::COptions& to, const T& value) { (*to.Get<Group>().Lock()).*setting = value; },
                        ((*m_options.Get<Group>().Lock()).*setting).Default(), alsoChanges},
            OptionsChange::KeyOf(setting));
    }

    // A member that its group stores by itself.
    template<typename Group, typename T>
    PageValue<T> BindMember(T Group::*member, T usual, uint64_t alsoChanges = 0)
    {
        return Bind(Storage<T>{[=](orv::COptions& from) { return (*from.Get<Group>().Lock()).*member; },
                        [=](orv::COptions& to, const T& value) { (*to.Get<Group>().Lock()).*member = value; }, usual,
                        alsoChanges},
            OptionsChange::KeyOf(member));
    }

    template<typename T>
    PageValue<T> Bind(Storage<T> storage, std::optional<OptionsChange::Key> key = {})
    {
        const T loaded = storage.load(m_options);
        const auto value = std::make_shared<T>(loaded);
        m_bindings.push_back({[=] { return *value != loaded; }, [=](orv::COptions& to) { storage.store(to, *value); },
            [=] { *value = storage.usual.value_or(*value); }, storage.alsoChanges, key});
        return {[=] { return *value; }, [=](const T& next) { *value = next; }};
    }

    // Each answers its control. A value outside of what a control offers shows as the nearest, and stays unless
    // touched.
    QWidget* AddCheck(const QString& text, const PageValue<bool>& value);
    QWidget* AddChoice(const QString& label, const PageValue<int>& value, const std::vector<Choice>& choices);
    QWidget* AddRadios(const QString& label, const PageValue<int>& value, const std::vector<Choice>& choices);
    QWidget* AddNumber(
        const QString& label, const PageValue<int>& value, int least, int most, const QString& unit = {});
    QWidget* AddNumber(const QString& label, const PageValue<double>& value, double least, double most, int decimals);
    QWidget* AddSlider(const QString& label, const PageValue<int>& value, int least, int most);
    QWidget* AddText(const QString& label, const PageValue<QString>& value, int longest = 0);
    QWidget* AddFolder(const QString& label, const PageValue<QString>& path, const QString& title);
    QWidget* AddColour(const QString& label, const PageValue<orv::ColorRef>& value);
    QWidget* AddButton(const QString& text, std::function<void()> run); // what it does at once isn't taken back
    // A path or the like, with a button that chooses another; `choose` answers an empty text when it is cancelled.
    QWidget* AddChooser(const QString& label, const PageValue<QString>& value, std::function<QString()> choose);
    void AddLiveNote(std::function<QString()> text);
    [[nodiscard]] static std::vector<Choice> Numbered(const QStringList& texts); // from 0

    // For controls of a page's own: `show` is called now and after every change, which the control tells by Changed.
    void Show(std::function<void()> show);
    template<typename T>
    void Change(const PageValue<T>& value, const std::type_identity_t<T>& next)
    {
        if (m_isShowing)
            return;
        value.set(next);
        Changed();
    }
    void Changed();

    void EnabledBy(QWidget* control, const PageValue<bool>& value) { EnabledIf(control, value.get); }
    void EnabledIf(QWidget* control, std::function<bool()> condition);

    // `whyNot` answers a sentence while the page can't be left or saved, else nothing.
    void Require(QWidget* control, std::function<QString()> whyNot);
    // After the values were stored, if any of this page's changed. It may add to what is told.
    void AfterSaving(std::function<void(OptionsChange&)> then) { m_afterSaving.push_back(std::move(then)); }

    // For the dialog.
    [[nodiscard]] bool ValidatePage(); // tells the person why not
    void OnDefaults();
    void SaveToOptions(orv::COptions& to, bool alsoUnchanged) const;
    void AddChangeMask(OptionsChange& change) const;

private:
    struct Binding {
        std::function<bool()> isChanged;
        std::function<void(orv::COptions&)> store;
        std::function<void()> reset;
        uint64_t alsoChanges;
        std::optional<OptionsChange::Key> key;
    };

    orv::COptions& m_options;
    IBrowser* m_pBrowser;
    uint64_t m_changeBits;
    std::vector<Binding> m_bindings;
    std::vector<std::function<void()>> m_shows;
    std::vector<std::pair<QWidget*, std::function<QString()>>> m_requirements;
    std::vector<std::function<void(OptionsChange&)>> m_afterSaving;
    bool m_isShowing = false; // what controls tell then is no change
};
