/* All that a plug-in module of Korvane needs to know. A module is a shared object in this folder:
 *
 *     cc -shared -fPIC -o invert.so invert.c
 *
 * It is loaded once at start-up for its name, and then anew for each run. The help page
 * "Modules of your own" has a whole example.
 */
#ifndef KORVANE_MODULE_H
#define KORVANE_MODULE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Kinds of input and output. */
enum {
    /* Output only, a new world object: two uint32_t, the packed and the unpacked size, then raw
     * DEFLATE data. Unpacked, these are two uint32_t that are not read, and an object. The help
     * page "Modules of your own" tells its bytes, and pyramid.c makes one. */
    PLUGIN_MESH = 64,
    /* A PluginPicture and its R, G, B, A bytes. */
    PLUGIN_TEXTURE = 128,
    /* A PluginPicture and one byte, the height, for each texel. */
    PLUGIN_BUMP_MAP = 256
};

enum {
    PLUGIN_LONGEST_SIDE = 2048,
    PLUGIN_OUTPUT_SIZE = 24 + 2048 * 2048 * 4 /* bytes */
};

enum { PLUGIN_CONTROL_START = 1, PLUGIN_CONTROL_END = 3 };

/* The texels follow at once, in rows from the top. An input is a texture; when `kinds` also has
 * PLUGIN_BUMP_MAP, as many heights come after it, which are 0 for a map of another size. */
typedef struct PluginPicture {
    uint32_t kinds; /* not read in an output */
    uint32_t slot;  /* the number of the texture, 0 to 127 */
    uint32_t width, height;
    uint32_t reserved[2];
} PluginPicture;

typedef struct PluginInterface PluginInterface;

typedef struct PluginFunctions {
    /* With PLUGIN_CONTROL_START before each run. With PLUGIN_CONTROL_END when the program ends in
     * the middle of one, as when its display breaks off: nothing is called after that. */
    void (*control)(PluginInterface* self, int32_t code);
    /* After the run: 0 leaves the scene as it is. */
    int32_t (*hasOutput)(PluginInterface* self);
    /* At most 255 characters, in Windows-1252. */
    const char* (*getName)(PluginInterface* self);
    /* `window` is the number of the main window, as a parent for dialogs. `input` is null unless a
     * texture was asked for. */
    void (*run)(PluginInterface* self, uintptr_t window, const void* input);
    void (*unused)(PluginInterface* self);
    int32_t (*getOutputKind)(PluginInterface* self);
    /* PLUGIN_TEXTURE for the chosen texture, else 0. */
    int32_t (*getInputKind)(PluginInterface* self);
    /* Offered in the toolbar unless the lowest byte is 0. */
    int32_t (*isListed)(PluginInterface* self);
} PluginFunctions;

struct PluginInterface {
    const PluginFunctions* functions;
    uint32_t reserved[2];
    void* output; /* set by the host before the run: PLUGIN_OUTPUT_SIZE bytes, all 0 */
};

/* What a module exports. The first hands over its object, the second releases it. */
void InitDLL(PluginInterface** object);
void FreeDLL(void);

#ifdef __cplusplus
}
#endif

#endif
