// Documents of office programs as PDF files, or in another format. LibreOffice makes them, where it is installed.
#pragma once

#include <functional>
#include <string>

namespace orv {

[[nodiscard]] std::string FindOffice(); // LibreOffice's program; empty when there is none

// Writes `folder`/NAME.`extension` and answers its path; empty when the document can't be read or `goesOn` answers
// false. `profile` is a folder for LibreOffice's settings, which only one conversion at a time may use. It is made when
// it is missing; with it a second conversion takes half as long, and a LibreOffice that is open isn't disturbed.
[[nodiscard]] std::string ConvertOfficeFile(const std::string& document, const std::string& extension,
    const std::string& folder, const std::string& profile, const std::function<bool()>& goesOn);

} // namespace orv
