// orv-codec: the helper process in which modules read files from outside. When one crashes, hangs or eats memory,
// it costs that picture and nothing else. The programs start it; it ends with them.
#include "Common/PlugIns/HelperLimits.h"
#include "Common/PlugIns/Worker/CWorker.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

int main(int argc, char** argv)
{
    void* memory = mmap(nullptr, orv::SharedSize, PROT_READ | PROT_WRITE, MAP_SHARED, orv::WorkerMemory, 0);
    if (memory == MAP_FAILED) {
        std::fputs("orv-codec is started by the programs that show pictures, not by hand.\n", stderr);
        return 2;
    }
    close(orv::WorkerMemory);
    orv::LimitHelper();
    if (argc > 1 && std::string_view(argv[1]) == "--one-thread") // a scan has a helper for each core
        setenv("OMP_NUM_THREADS", "1", 1);
    setenv("TZ", ":/etc/localtime", 0); // else each date of a list asks the disk whether the zone has changed

    orv::CWorker(orv::CChannel(orv::CPassedFile(orv::WorkerSocket)), static_cast<uint8_t*>(memory)).Run();
    _exit(0); // libraries have nothing to tidy that the system doesn't
}
