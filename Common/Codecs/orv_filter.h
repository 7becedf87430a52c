/* orv_filter.h - modules with filters for the editor. This is the table of the kind ORV_FILTER of orv_plugin.h; its
   rules for records and texts hold here, too.

   A filter says what can be set; the program makes its page of that, with preview, presets, selection, undo and
   recorded actions. Such a module runs inside the program, on threads of its own, and several runs may go on at the
   same time. */
#ifndef ORV_FILTER_H
#define ORV_FILTER_H
#include "orv_plugin.h"
#ifdef __cplusplus
extern "C" {
#endif

typedef struct orv_filter_entry {
    const char* key;  /* ASCII letters; never changed, since presets and recorded actions name it */
    const char* name; /* as the list of effects shows it: "Infrared film" */
    uint32_t options_size;
    uint32_t option_count;     /* no texts: ORV_O_BOOL, ORV_O_INT and ORV_O_CHOICE */
    const orv_option* options; /* places in a block of options_size bytes */
} orv_filter_entry;

typedef struct orv_filter_run {
    uint32_t size, width, height;
    float scale; /* of a preview, up to 1: a length of 10 pixels is 10 * scale here */
    int64_t stride;
    uint16_t* pixels; /* red, green, blue, alpha, up to 65535 each; the top row first. They are changed in place */
    const void* options;
    orv_progress progress;
} orv_filter_run;

typedef struct orv_filter {
    uint32_t size, count;
    const orv_filter_entry* filters;
    int (*run)(uint32_t filter, const orv_filter_run* run); /* an orv_result */
} orv_filter;

#ifdef __cplusplus
}
#endif
#endif
