/* orv_pane.h - modules with panes for the Manage window. This is the table of the kind ORV_PANE of orv_plugin.h; its
   rules for records and texts hold here, too.

   A pane paints itself into pixels that the program gives it, so it needs no toolkit and looks the same everywhere. All
   calls come on the window's thread and must be quick; a module with more to do has a thread of its own, and calls
   repaint when that is done. */
#ifndef ORV_PANE_H
#define ORV_PANE_H
#include "orv_sharing.h" /* orv_item */
#ifdef __cplusplus
extern "C" {
#endif

enum { ORV_PANE = 256 }; /* the next after those of enum orv_kind */

typedef struct orv_pane_host {
    uint32_t size;
    void* ctx;
    void (*repaint)(void* ctx); /* from any thread, until the pane is closed */
} orv_pane_host;

typedef struct orv_pane_paint {
    uint32_t size, width, height;
    float scale; /* pixels for each one of the design: 2 on a screen of double resolution */
    int64_t stride;
    uint32_t* pixels;                          /* 0xFFRRGGBB, the top row first; filled with the ground */
    uint32_t ground, text, quiet_text, accent; /* the theme's */
    void* ctx;
    /* in the program's font, on one line that is cut at its end */
    void (*draw_text)(void* ctx, int x, int y, int width, uint32_t colour, const char* text);
    int line_height;
} orv_pane_paint;

typedef struct orv_pane_entry {
    const char* name; /* its caption */
} orv_pane_entry;

typedef struct orv_pane {
    uint32_t size, count;
    const orv_pane_entry* panes;
    int (*open)(uint32_t pane, const orv_pane_host* host, void** instance); /* when it is first shown */
    void (*close)(void* instance);
    void (*select)(void* instance, const orv_item* items, uint32_t count); /* what the person has chosen */
    void (*paint)(void* instance, const orv_pane_paint* paint);
    void (*click)(void* instance, int x, int y); /* may be null */
} orv_pane;

#ifdef __cplusplus
}
#endif
#endif
