/* orv_sensor.h - what the decoder of a camera file hands out for developing. Plain C, as orv_plugin.h.
   With ORV_D_SENSOR, begin only unpacks. Rows hold linear values without black and without white balance: format 80
   for a mosaic, 48 with all the sensor's colours in each pixel. Between begin and the first rows the block
   ORV_BLOB_SENSOR is an orv_sensor. */
#ifndef ORV_SENSOR_H
#define ORV_SENSOR_H
#include <stdint.h>

enum { ORV_D_SENSOR = 32 };    /* among the orv_decode_flags */
enum { ORV_BLOB_SENSOR = 30 }; /* among the kinds of blocks */

typedef struct orv_calibration {
    uint32_t illuminant; /* as EXIF numbers light sources; 0 = not given */
    float from_xyz[4][3];
} orv_calibration;

typedef struct orv_sensor {
    uint32_t size;
    uint32_t colours;      /* 1, 3 or 4 */
    uint32_t white;        /* the value of burnt-out light */
    uint32_t black, scale; /* what was taken from the camera's numbers, and what they were then multiplied by */
    uint8_t pattern[6][6]; /* of a mosaic, from its top left corner: 0 red, 1 green, 2 blue */
    float as_shot[4];      /* multipliers that make grey things grey */
    float exposure;        /* stops that the file wants added */
    orv_calibration calibrations[2];
    float daylight[4], to_srgb[3][4]; /* for want of those: multipliers, and from values balanced with them */
    /* How the lens has bent the picture: for 0, 1 or 3 planes four radial and two tangential terms. */
    uint32_t warp_planes;
    double warp[3][6], warp_centre[2]; /* in parts of width and height */
} orv_sensor;
#endif
