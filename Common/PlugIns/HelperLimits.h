// What every helper that runs strangers' code begins with: it may crash and eat memory, but not take the machine along.
#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>

namespace orv {

inline void LimitHelper()
{
    const auto limit = [](__rlimit_resource_t resource, rlim_t value) {
        rlimit now{};
        getrlimit(resource, &now);
        now.rlim_cur = std::min(value, now.rlim_max);
        setrlimit(resource, &now);
    };
    limit(RLIMIT_CORE, 0);
#ifndef __SANITIZE_ADDRESS__ // which reserves terabytes of addresses
    limit(RLIMIT_AS, rlim_t(sysconf(_SC_PHYS_PAGES)) * rlim_t(sysconf(_SC_PAGESIZE)) / 2);
#endif
    std::signal(SIGINT, SIG_IGN);  // the program decides when it ends
    std::signal(SIGPIPE, SIG_IGN); // whoever reads what we write may stop
}

} // namespace orv
