/* Makes a pyramid: an example of a module that hands back a mesh. In this folder:
 *
 *     cc -shared -fPIC -o pyramid.so pyramid.c
 *
 * The help page "Modules of your own" has the bytes of an object in a table.
 */
#include <string.h>

#include "korvane_module.h"

enum { SIDES = 4, FACES = SIDES + 2, VERTICES = 3 * FACES };

static uint8_t* out; /* the next byte of the output */

/* All numbers begin with their lowest byte. */
static void put16(uint32_t value) {
    *out++ = (uint8_t)value;
    *out++ = (uint8_t)(value >> 8);
}

static void put32(uint32_t value) {
    put16(value);
    put16(value >> 16);
}

static void putFloat(float value) {
    uint32_t bits;
    memcpy(&bits, &value, sizeof bits);
    put32(bits);
}

static void putZeros(int bytes) {
    while (bytes-- > 0) *out++ = 0;
}

static void putVertex(const float place[3], float u, float v) {
    putFloat(place[0]);
    putFloat(place[1]);
    putFloat(place[2]);
    putFloat(u);
    putFloat(v);
    putZeros(12);
}

/* Every face has vertices of its own, so its edges are sharp. From within, the corners run
 * clockwise: a new object is a room, and Ctrl+5 makes a body of it. */
static void putTriangle(const float a[3], const float b[3], const float c[3]) {
    putVertex(a, 0, 1);
    putVertex(b, 0.5f, 0);
    putVertex(c, 1, 1);
}

static void putVertices(void) {
    /* y points down. */
    static const float top[3] = {0, -3, 0};
    static const float ground[SIDES][3] = {{-2, 0, -2}, {2, 0, -2}, {2, 0, 2}, {-2, 0, 2}};
    for (int k = 0; k < SIDES; ++k) putTriangle(ground[(k + 1) % SIDES], top, ground[k]);
    putTriangle(ground[2], ground[1], ground[0]);
    putTriangle(ground[3], ground[2], ground[0]);
}

static void putObject(void) {
    put32(1001); /* the version */
    put32(VERTICES);
    put32(FACES);
    putZeros(12 + 28); /* no morph frames; it is placed by the user */
    memcpy(out, "PYRAMID", 8);
    out += 128;
    putZeros(4 + 96 + 64 + 12);
    put32(0xFFFFFFFF); /* no property text */
    putVertices();
    for (uint32_t face = 0; face < FACES; ++face) {
        for (uint32_t corner = 0; corner < 3; ++corner) put16(3 * face + corner);
        putZeros(20); /* texture 0 */
    }
}

static void run(PluginInterface* self, uintptr_t window, const void* input) {
    /* DEFLATE may hold bytes as they are, in blocks of up to 65535: 1 is the last block, then come
     * its size and the same bits turned over. */
    enum { BEFORE_BLOCK = 8, BEFORE_OBJECT = BEFORE_BLOCK + 5 };
    uint8_t* const start = (uint8_t*)self->output;
    uint32_t size;
    (void)window;
    (void)input;
    out = start + BEFORE_OBJECT;
    putZeros(8);
    putObject();
    size = (uint32_t)(out - start) - BEFORE_OBJECT;

    out = start;
    put32(size + 5); /* packed */
    put32(size);     /* unpacked */
    *out++ = 1;
    put16(size);
    put16(~size);
}

static void ignore(PluginInterface* self) { (void)self; }
static void control(PluginInterface* self, int32_t code) { (void)self, (void)code; }
static int32_t yes(PluginInterface* self) { return self != NULL; }
static int32_t nothing(PluginInterface* self) { return self == NULL; }
static int32_t mesh(PluginInterface* self) { return self ? PLUGIN_MESH : 0; }
static const char* name(PluginInterface* self) { return self ? "Pyramid" : ""; }

static const PluginFunctions functions = {control, yes, name, run, ignore, mesh, nothing, yes};
static PluginInterface object = {&functions, {0, 0}, NULL};

void InitDLL(PluginInterface** result) { *result = &object; }
void FreeDLL(void) {}
