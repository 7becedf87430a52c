/* orv_sharing.h - modules with commands for the files that a person chose: to send, pack or publish them. This is the
   table of the kind ORV_SHARING of orv_plugin.h; its rules for records and texts hold here, too.

   Such a module runs inside the program. A call has a thread of its own, on which the module may use the services until
   it returns; the program never makes two calls into a module at the same time. What a service hands out in memory of
   its own, the module frees with free(). Paths are the bytes that name the file. */
#ifndef ORV_SHARING_H
#define ORV_SHARING_H
#include "orv_plugin.h"
#ifdef __cplusplus
extern "C" {
#endif

enum orv_command_flags { /* which menu the command stands in; without any, it is one of the tools */
    ORV_C_ACQUIRE = 1,   /* gets pictures */
    ORV_C_SCAN = 2,      /* the same */
    ORV_C_EDIT = 4,
    ORV_C_PRINT = 8, /* has pictures printed elsewhere */
    ORV_C_TOOL = 0x10,
    ORV_C_OTHER_TOOL = 0x20,
    ORV_C_SEND = 0x40,
    /* when it is offered */
    ORV_C_NEEDS_NO_FILES = 0x400
};
typedef struct orv_command {
    uint32_t flags;
    int32_t value;    /* the module's own */
    const char* name; /* as menus show it: "Send to the &club…" */
    const char* hint; /* one sentence, or null */
} orv_command;

enum orv_item_flags { ORV_I_FILE = 4, ORV_I_IMAGE = 8, ORV_I_FOLDER = 0x10, ORV_I_MEDIA = 0x20, ORV_I_ARCHIVE = 0x40 };
typedef struct orv_item {
    uint32_t flags, code; /* of its format */
    const char* path;
} orv_item;

typedef struct orv_pixels {
    uint32_t size, page;
    uint32_t max_width, max_height; /* the picture is made to fit, and never enlarged; 0 = its own size */
    uint32_t width, height;         /* answered, as all that follows */
    int64_t stride;
    void* data; /* blue, green, red; the top row first */
} orv_pixels;

enum orv_value_type { ORV_V_TEXT = 1, ORV_V_TEXTS = 2, ORV_V_TIME = 3 };
typedef struct orv_value { /* "Description", "Author", "Notes", "Date", "Rating", "Keywords", "RPP" (how it is
                              developed) */
    uint32_t type; /* a text; several, ended by an empty one; an int64_t: 100 ns since 1601, by the camera's clock */
    uint32_t size; /* in bytes, with all ends of texts */
    void* data;
} orv_value;

typedef struct orv_selection { /* what the person is offered, and has chosen before */
    uint32_t size;
    uint32_t leave_out;     /* 2 volumes, 4 folders, 8 files, 0x10 all but pictures, 0x20 what can't be written,
                               0x40 files that aren't there, 0x100 other extensions */
    const char* title;      /* null: the usual one */
    const char* extensions; /* "jpg\0bmp\0", with 0x100 */
    const char* chosen;     /* paths, ended by an empty one; or null */
    char* result;           /* the same, answered */
} orv_selection;

enum orv_folder_name { ORV_FOLDER_ORIGINALS = 1, ORV_FOLDER_DEVELOPED = 2 }; /* in the folder of their pictures */

typedef struct orv_services { /* all but step and log answer an orv_result */
    uint32_t size;
    void* ctx; /* the first argument of each */
    int (*image_info)(void* ctx, const char* path, orv_image_info* out);
    int (*page_info)(void* ctx, const char* path, uint32_t page, orv_page_info* out);
    int (*thumbnail)(void* ctx, const char* path, orv_pixels* pixels); /* quick, from the catalog when it has one */
    int (*image)(void* ctx, const char* path, orv_pixels* pixels);
    int (*get_value)(void* ctx, const char* path, const char* field, orv_value* out);
    int (*set_value)(
        void* ctx, const char* path, const char* field, const orv_value* value); /* of one text or a time */
    int (*select_items)(void* ctx, orv_selection* selection);                    /* ORV_E_CANCELLED: the person did */
    int (*folder_name)(void* ctx, uint32_t which, char* to, size_t size);
    /* a JPEG copy that fits, in a folder of its own that goes when the command has ended */
    int (*convert_file)(void* ctx, const char* path, uint32_t max_width, uint32_t max_height, char* to, size_t size);
    /* where a web page may lead back to the program after a sign-in */
    int (*return_address)(void* ctx, char* to, size_t size);
    int (*step)(void* ctx, uint32_t done, uint32_t total); /* how far it is. 0: the person has cancelled */
    void (*log)(void* ctx, const char* text);
    /* what a page that led back there has said, behind "flickr/?"; ORV_E_MISSING: none has yet. In no earlier table */
    int (*returned_text)(void* ctx, char* to, size_t size);
} orv_services;

enum orv_invoke_flags { ORV_R_FILES_CHANGED = 1, ORV_R_FILES_ADDED = 2 };
typedef struct orv_sharing {
    uint32_t size, count;
    const orv_command* commands;
    int (*invoke)(uint32_t command, const orv_item* items, uint32_t count, const orv_services* services,
        uint32_t* result); /* orv_invoke_flags */
} orv_sharing;

#ifdef __cplusplus
}
#endif
#endif
