#include "Products/Mirell/OnlineClient/OnlineProblem.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace orv;

QString DescribeOnlineProblem(OnlineProblem problem, const QString& place)
{
    const auto text = [problem] {
        switch (problem) {
        case OnlineProblem::None:
            break;
        case OnlineProblem::Address:
            return Str(176000, "No service was found at “%1”.");
        case OnlineProblem::Unreachable:
            return Str(176001, "“%1” can't be reached.");
        case OnlineProblem::Certificate:
            return Str(176002, "“%1” can't prove who it is, so nothing was sent.");
        case OnlineProblem::CertificateFile:
            return Str(176003, "The certificate file that the options name");
        case OnlineProblem::Answer:
            return Str(176004, "“%1” doesn't answer as an online storage should.");
        case OnlineProblem::SessionExpired:
            return Str(176005, "You were signed out by “%1”. Sign in again.");
        case OnlineProblem::Refused:
            return Str(176006, "“%1” refused this.");
        case OnlineProblem::Cancelled:
            return Str(176007, "Cancelled");
        case OnlineProblem::LocalFile:
            return Str(176008, "“%1” can't be read or written.");
        case OnlineProblem::FileChanged:
            return Str(176009, "“%1” was changed while it was being sent.");
        case OnlineProblem::EmptyFile:
            return Str(176010, "“%1” is empty. The online storage takes no");
        case OnlineProblem::DiskFull:
            return Str(176011, "There isn't enough space for “%1” on the disk.");
        case OnlineProblem::AccountFull:
            return Str(176014, "There isn't enough space for “%1” in your online storage.");
        case OnlineProblem::Name:
            return Str(176012, "The online storage can't keep the name “%1”.");
        case OnlineProblem::NotInstalled:
            return Str(176013, "Online storage needs a part of MirellDesk");
        }
        return QString();
    }();
    return text.contains(u"%1") ? text.arg(place) : text;
}
