/* orv_camera.h - modules for cameras and phones that the program doesn't know by itself. This is the table of the kind
   ORV_CAMERA of orv_plugin.h; its rules for records and texts hold here, too.

   What is in such a device appears as a folder, and among the places to import from. The module runs in a helper
   process of its own, which serves one device; a crash costs what was asked of it. Folders are absolute, "/" is the
   topmost; names are the device's own bytes. All functions answer an orv_result, or a number of bytes. */
#ifndef ORV_CAMERA_H
#define ORV_CAMERA_H
#include "orv_plugin.h"
#ifdef __cplusplus
extern "C" {
#endif

enum orv_camera_item_flags { ORV_CI_FOLDER = 1, ORV_CI_PROTECTED = 2 };
typedef struct orv_camera_item {
    uint32_t size, flags;
    const char* name;
    uint64_t bytes;
    int64_t modified; /* seconds since 1970; 0 = not known */
} orv_camera_item;

typedef struct orv_camera {
    uint32_t size, reserved;
    /* each device that is connected now, by a port that is the same the next time; 0 from `each` ends it */
    int (*find)(int (*each)(void* ctx, const char* port, const char* name), void* ctx);
    int (*open)(const char* port, void** camera);
    void (*close)(void* camera);
    int (*list)(void* camera, const char* folder, int (*each)(void* ctx, const orv_camera_item* item), void* ctx);
    int64_t (*read)(void* camera, const char* folder, const char* name, uint64_t offset, void* to, uint64_t count);
    int (*remove)(void* camera, const char* folder, const char* name); /* also an empty folder; may be null */
} orv_camera;

#ifdef __cplusplus
}
#endif
#endif
