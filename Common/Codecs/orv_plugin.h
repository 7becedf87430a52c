/* orv_plugin.h - the interface between the programs and their plug-in modules (PlugIns/<name>.apl).
   Plain C: no Qt, no C++ types, no exceptions across it. Text is UTF-8. A record's first field is its size in
   bytes; fields are only ever added at the end, and each side reads no further than the other side's size. */
#ifndef ORV_PLUGIN_H
#define ORV_PLUGIN_H
#include <stddef.h>
#include <stdint.h>
#ifdef __cplusplus
extern "C" {
#endif
#define ORV_API 1u
#define ORV_CODE(a, b, c, d) ((uint32_t)(a) | (uint32_t)(b) << 8 | (uint32_t)(c) << 16 | (uint32_t)(d) << 24)

enum orv_kind { /* also the mask of LoadPlugIns; only decoder, encoder and maker notes have a table so far */
    ORV_ARCHIVE = 1,
    ORV_CAMERA = 2,
    ORV_DECODER = 4,
    ORV_ENCODER = 8,
    ORV_SHARING = 16,
    ORV_PROCESSING = 32,
    ORV_FILTER = 64,
    ORV_MAKERNOTES = 128
};
enum orv_result { /* what modules answer; the host's wrappers turn them into the codes of each kind */
    ORV_OK = 0,
    ORV_E_FAIL = -1,
    ORV_E_STATE = -2,
    ORV_E_ARGUMENT = -3,
    ORV_E_MISSING = -4,
    ORV_E_SPACE = -5,
    ORV_E_FORMAT = -6,
    ORV_E_DAMAGED = -7,
    ORV_E_UNSUPPORTED = -8,
    ORV_E_NO_PAGE = -9,
    ORV_E_MEMORY = -10,
    ORV_E_CANCELLED = -11,
    ORV_E_IO = -15
};
enum orv_blob_kind {   /* raw metadata blocks; the host maps them to the kinds of metadata items */
    ORV_BLOB_EXIF = 1, /* TIFF structure, no "Exif\0\0" */
    ORV_BLOB_IPTC,     /* IIM records, no resource header */
    ORV_BLOB_XMP,
    ORV_BLOB_ICC,
    ORV_BLOB_TEXT, /* the file's comment */
    ORV_BLOB_AUDIO,
    ORV_BLOB_MEDIA,
    ORV_BLOB_LAYER_TEXT /* what a page of a layered file is: XML */
};
typedef struct orv_blob {
    uint32_t kind;
    uint32_t note_offset; /* EXIF taken out of a TIFF or RAW file: where its maker note lay there; else 0 */
    const void* data;
    uint64_t size;
} orv_blob;
typedef int (*orv_blob_sink)(void* ctx, const orv_blob* blob); /* 0 ends the enumeration */

typedef struct orv_progress { /* call at least every 50 ms; 0 = stop, and the call answers ORV_E_CANCELLED */
    int (*step)(void* ctx, uint32_t done, uint32_t total);
    void* ctx;
} orv_progress;

typedef struct orv_input { /* encoded bytes; read_at is always there, data only for bytes that are in memory */
    uint32_t size, flags;  /* 1 = more bytes may still arrive (read_at waits for them) */
    const char* name;      /* for the extension and messages; never opened by the module */
    const uint8_t* data;
    uint64_t total;
    int64_t (*read_at)(void* ctx, uint64_t offset, void* to, uint64_t count); /* bytes read; 0 = end; < 0 = error */
    void* ctx;
} orv_input;
enum orv_output_flags { ORV_OUT_BIG_ENDIAN = 1 /* where the format leaves the choice */ };
typedef struct orv_output { /* where encoders write; the host made the temporary file and renames it */
    uint32_t size, flags;
    int64_t (*write_at)(void* ctx, uint64_t offset, const void* from, uint64_t count);
    int64_t (*read_at)(void* ctx, uint64_t offset, void* to, uint64_t count);
    void* ctx;
} orv_output;

typedef struct orv_host { /* given to orv_plugin_query; lives as long as the module */
    uint32_t size, api;
    void (*log)(int level, const char* text);
    uint64_t memory_limit; /* bytes that one decode may use */
    uint64_t pixel_limit;  /* width x height */
} orv_host;

enum orv_format_flags {
    /* decoders */
    ORV_F_EXTERNAL = 1, /* opened with the desktop's program */
    ORV_F_OWN_VIEW = 2, /* shown in a view window of its own */
    ORV_F_VIDEO = 4,
    ORV_F_AUDIO = 8,
    ORV_F_RAW = 0x20,
    ORV_F_ANIMATED = 0x40,
    ORV_F_DOCUMENT = 0x80,
    /* encoders */
    ORV_F_HAS_OPTIONS = 1,
    ORV_F_MULTIPAGE = 2,
    ORV_F_RAW_OPTIONS = 0x400,
    ORV_F_LAYERS = 0x800, /* further pages are layers; each page brings its blocks, which the encoder writes */
    ORV_F_PREMULTIPLIED = 0x1000,
    ORV_F_COPIES_PAGES = 0x2000, /* copy_page takes files of this format; a job then gets no other pages */
    ORV_F_METADATA_ONLY = 0x4000 /* no pixels are written: the format is listed for its kinds of metadata */
};
typedef struct orv_format {
    uint32_t flags, code;
    const char* name;        /* "JPEG" */
    const char* description; /* "Joint Photographic Experts Group" */
    const char* extensions;  /* "jpg\0jpeg\0", ended by an empty text; the first is the default */
    int32_t colour;          /* GetFormatColour; -1 none */
    uint32_t blobs;          /* bit (1 << orv_blob_kind): kinds read (decoder) or written (encoder) */
    uint32_t native_blobs;   /* encoder: kinds that have a standard place in the format */
} orv_format;

typedef struct orv_module { /* query kind 0 */
    uint32_t size, api, kinds;
    uint32_t flags; /* 1 = never run outside the helper process */
    uint16_t version[4];
    const char *name, *company, *licence;
} orv_module;

/* ---- pixels. Format codes: 40 BGR, 296 BGRA, 48 RGBA in 16-bit words, 37 5-5-5, 72 grey, 80 grey in 16 bits,
   64 + n grey palette and 128 + n colour palette of n bits. Alpha is straight. Rows are given from the top;
   a stride may be negative. */
enum orv_page_flags {
    ORV_P_PREVIEW_ONLY = 0x1000 /* the picture itself cannot be read: the page is the preview in its file */
};
typedef struct orv_page_info {
    uint32_t size, flags;                  /* 2 grey, 0x10 scalable (a drawing: decoded whole at the wanted size) */
    uint32_t width, height, bits, samples; /* as stored: not turned */
    uint32_t delay_ms;                     /* animation; 0 = not set */
    uint32_t orientation;                  /* EXIF 1 to 8; the host turns, never the module */
    uint32_t blobs;                        /* bit set of the kinds present */
    uint32_t loops;
    char label[96];
    uint32_t dpi_x, dpi_y; /* 0 = the file does not say */
} orv_page_info;
typedef struct orv_image_info {
    uint32_t size, flags; /* 1, 2 further pages (2: their count is not known yet) */
    uint32_t code, width, height, bits, samples, pages, blobs;
} orv_image_info;
typedef struct orv_preview {                     /* an image inside the file that needs no decoding of the main one */
    uint32_t size, code;                         /* "JPG" ...; 0 = pixels */
    uint32_t width, height, orientation, format; /* format and stride for code 0 */
    int64_t stride;
    uint64_t offset; /* of the bytes in the input, when data is null */
    uint64_t length;
    const void* data; /* valid until the next call on the image */
} orv_preview;

enum orv_decode_flags {
    ORV_D_DEEP = 2, /* keep 16 bits a channel */
    ORV_D_ALPHA = 4,
    ORV_D_REGION = 16
};
typedef struct orv_decode {
    uint32_t size, flags;
    int32_t page, mode;               /* mode of DecodeParams, 0 to 6 */
    uint32_t want_width, want_height; /* 0 = native; else the smallest size that is cheap and not below it */
    uint32_t x, y, width, height;     /* ORV_D_REGION, in stored pixels */
    orv_progress progress;
} orv_decode;
typedef struct orv_frame { /* answered by begin, before any pixel memory exists */
    uint32_t size, flags;  /* 1 = all rows must be asked for in one call; 2 = region honoured */
    uint32_t width, height, format;
    int32_t reduction;              /* power of two, -1 none */
    uint64_t scratch;               /* bytes the module itself will need */
    uint32_t colours, palette[256]; /* 0xAARRGGBB */
} orv_frame;

typedef struct orv_decoder {
    uint32_t size, count;
    const orv_format* formats;
    int (*probe)(const uint8_t* head, size_t count, const char* name); /* 0 no, 1 by name only, 2 by content */
    int (*open)(const orv_input* in, void** image);
    void (*close)(void* image);
    int (*image_info)(void* image, orv_image_info* out);
    int (*page_info)(void* image, uint32_t page, orv_page_info* out);
    int (*blobs)(void* image, uint32_t page, uint32_t kinds, orv_blob_sink sink, void* ctx);
    int (*preview)(void* image, uint32_t page, uint32_t want_width, uint32_t want_height, orv_preview* out);
    int (*begin)(void* image, const orv_decode* what, orv_frame* out);
    int (*rows)(void* image, void* to, int64_t stride, uint32_t count, uint32_t* done);
    void (*end)(void* image);
    int (*error_text)(int code, char* to, size_t size); /* codes below -999 */
} orv_decoder;

/* ---- encoders */
enum orv_option_type { ORV_O_BOOL = 1, ORV_O_INT, ORV_O_CHOICE, ORV_O_TEXT };
typedef struct orv_option { /* one field of the options block; the host builds the form from this table */
    uint32_t type, offset;  /* offset in the block; 32-bit value, or char[high] for a text */
    const char *key, *label;
    int32_t low, high, fallback;
    const char* choices;     /* "4:4:4\0" "4:2:2\0" "4:2:0\0" */
    uint32_t depends_offset; /* enabled while this field is non-zero; 0 = always */
    int32_t depends_value;   /* non-zero: only while that field has this value */
} orv_option;
typedef struct orv_page {
    uint32_t size, flags; /* 1 = the alpha channel counts */
    uint32_t width, height, format;
    int64_t stride;
    const void* pixels; /* the top row */
    uint32_t colours, palette[256];
    uint32_t dpi_x, dpi_y, delay_ms;
    uint32_t blob_count;
    const orv_blob* blobs;
    uint32_t loops; /* how often an animation is shown; 0 = for ever */
} orv_page;
typedef struct orv_encoder {
    uint32_t size, count;
    const orv_format* formats;
    uint32_t (*options_size)(uint32_t code); /* 0 = no options */
    int (*options_default)(uint32_t code, void* options);
    const orv_option* (*options)(uint32_t code, uint32_t* count);
    int (*pixel_formats)(uint32_t code, const void* options, uint32_t* count, uint32_t* formats);
    int (*start)(uint32_t code, const orv_output* out, uint32_t pages, void** job); /* pages 0 = not known */
    int (*page)(void* job, const orv_page* page, const void* options, const orv_progress* progress);
    /* takes over a page of an existing file with its data and tags unchanged; null: the host decodes and encodes it */
    int (*copy_page)(void* job, const orv_input* in, uint32_t page, const orv_progress* progress);
    int (*finish)(void* job, int abort);
    /* copies the file with other metadata, the pixels' bytes unchanged; a block of size 0 removes its kind */
    int (*set_blobs)(uint32_t code, const orv_input* in, const orv_output* out, uint32_t page, const orv_blob* blobs,
        uint32_t count, const orv_progress* progress);
    /* lossless turning by a transform code of "JPEGTransW"; error gets at most size bytes */
    int (*transform)(
        const orv_input* in, const orv_output* out, int code, const orv_progress* progress, char* error, size_t size);
} orv_encoder;

/* ---- maker notes */
typedef struct orv_note {
    uint32_t size;
    uint32_t maker_id; /* offset of the note in its TIFF structure; bit 31 = big-endian */
    const void* data;  /* null: only the readable text of one value is wanted */
    uint64_t length;
    const char *make, *model;
    int32_t field; /* with data null: the value's field number and number text */
    const char* number;
} orv_note;
typedef struct orv_note_value {
    int32_t field, maker;           /* field number; maker group 13 to 23 */
    const char *name, *raw, *shown; /* raw: number text; shown: readable text or lens name */
} orv_note_value;
typedef struct orv_makernotes {
    uint32_t size, reserved;
    int (*decode)(const orv_note* note, int (*each)(void* ctx, const orv_note_value* value), void* ctx);
} orv_makernotes;

/* The one exported symbol. kind 0 answers the orv_module, a kind value its table, null = not offered. */
typedef const void* (*orv_plugin_query_fn)(uint32_t api, uint32_t kind, const orv_host* host);
#if defined(ORV_PLUGIN_BUILD)
__attribute__((visibility("default"))) const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host* host);
#endif
#ifdef __cplusplus
}
#endif
#endif
