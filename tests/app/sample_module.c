/* Inverts the chosen texture. With a file "answer" in the current folder it hands back that
 * instead: its first word is the kind, the rest the output. The kind 1 raises SIGUSR1; 2 asks the
 * program to end, and never comes back. The end of the program leaves a file "ended". */
#include <signal.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include "korvane_module.h"

static int32_t kind;

static void ignore(PluginInterface* self) { (void)self; }

static void control(PluginInterface* self, int32_t code) {
    (void)self;
    if (code == PLUGIN_CONTROL_START) kind = PLUGIN_TEXTURE;
    if (code == PLUGIN_CONTROL_END) fclose(fopen("ended", "w"));
}

static int32_t yes(PluginInterface* self) { return self != NULL; }
static const char* getName(PluginInterface* self) { return self ? "Bump Map" : ""; }
static int32_t getOutputKind(PluginInterface* self) { return self ? kind : 0; }
static int32_t getInputKind(PluginInterface* self) { return self ? PLUGIN_TEXTURE : 0; }

static void run(PluginInterface* self, uintptr_t window, const void* input) {
    const PluginPicture* picture = (const PluginPicture*)input;
    const size_t size = (size_t)picture->width * picture->height * 4;
    uint8_t* texels = (uint8_t*)self->output + sizeof *picture;
    FILE* answer = fopen("answer", "rb");
    (void)window;
    if (answer) {
        if (!fread(&kind, sizeof kind, 1, answer) ||
            !fread(self->output, 1, PLUGIN_OUTPUT_SIZE, answer))
            kind = 0;
        fclose(answer);
        if (kind == 1) raise(SIGUSR1);
        if (kind == 2) raise(SIGTERM);
        while (kind == 2) pause();
        return;
    }
    memcpy(self->output, input, sizeof *picture + size);
    for (size_t i = 0; i < size; ++i)
        if (i % 4 != 3) texels[i] = (uint8_t)(255 - texels[i]);
}

static const PluginFunctions functions = {control, yes,           getName,      run,
                                          ignore,  getOutputKind, getInputKind, yes};
static PluginInterface object = {&functions, {0, 0}, NULL};

void InitDLL(PluginInterface** result) { *result = &object; }
void FreeDLL(void) {}
