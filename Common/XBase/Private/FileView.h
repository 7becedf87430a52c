// FileView: the first bytes of a File in memory. What is looked at or overwritten all the time costs no system call.
//
// It shows the pages that the system keeps of the file, so others see what is written at once, and a kill loses none
// of it. A view may always refuse: on a file that several machines share, and for good once the file was cut or its
// disk has failed. The caller then asks the File, which tells what is wrong.
//
// The first touch of a page costs as much as several system calls, and from then on it counts as memory of the program.
// So all views of a file in one process are the same memory, and rows are only shown where they were read again and
// again. One thread at a time uses a view; after Open several may read.
#pragma once

#include "Common/XBase/Private/File.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace xbase::Private {

// Some bytes of each row.
struct Stripe {
    uint32_t offset, length;
};

class FileView {
public:
    // The file must stay open until the next call. Nothing is mapped until the view has been asked a few times.
    void Show(const File* file, size_t length);
    void Open(); // now

    bool Read(uint64_t offset, void* to, size_t length);
    // The same for these stripes of `rows` rows; the other bytes of `to` stay as they are.
    bool Read(uint64_t offset, char* to, size_t rows, size_t rowLength, std::span<const Stripe> stripes);
    void Expect(uint64_t offset, size_t length) const; // they will be read soon
    void NoteReading(uint64_t offset, size_t length);  // of the file itself
    [[nodiscard]] bool IsReadOften(uint64_t offset, size_t length) const;

    // Only bytes that the file has, and only on pages that were asked for several times of late.
    // A kill may cut it anywhere but within one aligned number.
    bool Write(uint64_t offset, const void* from, size_t length);

private:
    class Mapping;
    struct PageUse {
        uint32_t page = 0;
        uint32_t writes = 0;
    };

    const File* m_file = nullptr; // null: it refuses
    size_t m_length = 0;
    std::shared_ptr<Mapping> m_mapping;
    int m_questions = 0;
    std::vector<PageUse> m_uses;
    int m_touchedPages = 0; // by Write, since they were last given back

    bool Covers(uint64_t offset, size_t length);
    template<typename Copy>
    bool Guarded(Copy&& copy);
};

} // namespace xbase::Private
