// FileView: the first bytes of a File in memory. What is looked at or overwritten all the time costs no system call.
//
// It shows the pages that the system keeps of the file, so others see what is written at once, and a kill loses none
// of it. A view may always refuse: on a file that several machines share, and for good once the file was cut or its
// disk has failed. The caller then asks the File, which tells what is wrong. One thread at a time uses a view.
#pragma once

#include "Common/XBase/Private/File.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace xbase::Private {

class FileView {
public:
    FileView() = default;
    ~FileView() { Close(); }
    FileView(const FileView&) = delete;
    FileView& operator=(const FileView&) = delete;

    // The file must stay open until the next call. Nothing is mapped until the view has been asked a few times.
    void Show(const File* file, size_t length);

    bool Read(uint64_t offset, void* to, size_t length);
    // Only bytes that the file has, and only on pages that were asked for several times of late: the first touch of a
    // page costs more than a system call. A kill may cut it anywhere but within one aligned number.
    bool Write(uint64_t offset, const void* from, size_t length);

private:
    bool Covers(uint64_t offset, size_t length);
    bool Copy(void* to, const void* from, size_t length);
    void Close();

    struct PageUse {
        uint32_t page = 0;
        uint32_t writes = 0;
    };

    const File* m_file = nullptr; // null: it refuses
    size_t m_length = 0;
    char* m_bytes = nullptr;
    int m_questions = 0;
    std::vector<PageUse> m_uses;
    int m_touchedPages = 0; // by Write, since they were last given back
};

} // namespace xbase::Private
