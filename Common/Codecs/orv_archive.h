/* orv_archive.h - archives, as a module (kind ORV_ARCHIVE) lists, reads and rewrites them for the programs. */
#ifndef ORV_ARCHIVE_H
#define ORV_ARCHIVE_H
#include "Common/Codecs/orv_plugin.h"
#ifdef __cplusplus
extern "C" {
#endif
enum { ORV_E_PASSWORD = -16 /* missing or wrong; the other answers are orv_results */ };

/* Members are counted in the order of the list. */
enum orv_archive_flags {
    ORV_A_RANDOM = 1, /* each member can be read by itself; else one pass for all is the quickest */
    ORV_A_WRITES = 2, /* rewrite works */
    ORV_A_DAMAGED = 4 /* set by list: there was more */
};
enum orv_member_flags {
    ORV_M_FOLDER = 1,
    ORV_M_ENCRYPTED = 2,
    ORV_M_LINK = 4,
    ORV_M_BACKSLASHES = 8 /* in its path are letters of names, never between them */
};
typedef struct orv_member {
    uint32_t size, flags;
    const char* path; /* names with slashes between them, as the archive has them: in any encoding */
    uint64_t length;  /* unpacked, as the archive says; never more is written */
    int64_t modified; /* seconds since 1970; 0 = not known */
} orv_member;
enum orv_change_kind { ORV_C_ADD = 1, ORV_C_FOLDER, ORV_C_REMOVE, ORV_C_RENAME };
typedef struct orv_change {
    uint32_t size, kind;
    uint32_t member;     /* ORV_C_REMOVE, ORV_C_RENAME */
    const char* path;    /* the others and ORV_C_RENAME: UTF-8 */
    const orv_input* in; /* ORV_C_ADD */
    int64_t modified;    /* seconds since 1970 */
} orv_change;
typedef struct orv_archive {
    uint32_t size, count;
    const orv_format* formats;
    int (*open)(const orv_input* in, void** archive);
    int (*list)(void* archive, int (*each)(void* ctx, const orv_member* member), void* ctx, uint32_t* flags,
        const orv_progress* progress);
    int (*extract)(
        void* archive, uint32_t member, const char* password, const orv_output* to, const orv_progress* progress);
    /* all in one pass, each to its offset. Behind them, at the last offset, follows a byte for each, written when it is
       done: 1 whole, 2 damaged. UINT64_MAX ends the offsets */
    int (*extract_all)(void* archive, const uint64_t* offsets, const orv_output* to, const orv_progress* progress);
    /* writes the archive anew; null: a new one. New members are encrypted when there is a password */
    int (*rewrite)(void* archive, const orv_change* changes, uint32_t count, const char* password, const orv_output* to,
        const orv_progress* progress);
    void (*close)(void* archive);
} orv_archive;
#ifdef __cplusplus
}
#endif
#endif
