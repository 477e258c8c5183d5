// Plug-ins whose sound can be told to the sample. None has an editor. plugins.ts builds each kind.
#include "DistrhoPlugin.hpp"
#include "src/travesty/edit_controller.h"
#include <thread>

// As in plug-ins made with JUCE: a thread of their own tells the host their news, and the host's thread waits for it there.
static void tell(v3_component_handler** host, int32_t news) {
  std::thread([=] {
    // Some tell their first values too, and only then read the settings that they are given.
    (v3_cpp_obj(host)->perform_edit)(host, 0, 1);
    (v3_cpp_obj(host)->restart_component)(host, news);
  }).join();
}
#define restart_component(host, news) restart_component, tell(host, news)
// They also show a parameter for each of MIDI's controllers.
#define V3_PARAM_IS_HIDDEN 0 ? 0 : 0

#include "DistrhoPluginMain.cpp"

START_NAMESPACE_DISTRHO

class TestPlugin : public Plugin {
  float level = 1, wheel = 0, bend = 0;
  bool keys[128] = {};

public:
  TestPlugin() : Plugin(1, 0, 0) {
#ifdef CRASHES
    __builtin_trap();
#endif
    puts("Plug-ins print.");
  }

  const char* getLabel() const override { return DISTRHO_PLUGIN_NAME; }
  const char* getMaker() const override { return "Tests"; }
  const char* getLicense() const override { return ""; }
  uint32_t getVersion() const override { return 1; }
  int64_t getUniqueId() const override { return d_cconst('T', 'e', 's', DISTRHO_PLUGIN_NAME[5]); }

  void initParameter(uint32_t, Parameter& parameter) override {
    parameter.hints = kParameterIsAutomatable;
    parameter.name = parameter.symbol = "Level";
    parameter.ranges.def = 1;
  }
  float getParameterValue(uint32_t) const override { return level; }
  void setParameterValue(uint32_t, float value) override { level = value; }

#if DISTRHO_PLUGIN_IS_SYNTH
  // Left: a steady quarter while a key is down. Right: the modulation wheel plus the pitch bend.
  void run(const float**, float** out, uint32_t frames, const MidiEvent* events, uint32_t count) override {
    for (uint32_t frame = 0; frame < frames; frame++) {
      for (uint32_t index = 0; index < count; index++) {
        const uint8_t* bytes = events[index].data;
        if (events[index].frame != frame) continue;
        if (bytes[0] >> 5 == 4) keys[bytes[1]] = bytes[0] >> 4 == 9;
        if (bytes[0] >> 4 == 11 && bytes[1] == 1) wheel = bytes[2] / 127.f;
        if (bytes[0] >> 4 == 14) bend = bytes[2] / 64.f - 1;
      }
      out[0][frame] = memchr(keys, true, 128) ? level / 4 : 0;
      out[1][frame] = wheel + bend;
    }
  }
#else
  void run(const float** in, float** out, uint32_t frames) override {
    for (uint32_t frame = 0; frame < frames; frame++)
      for (int side = 0; side < 2; side++) out[side][frame] = in[side][frame] * level;
  }
#endif
};

Plugin* createPlugin() { return new TestPlugin(); }

END_NAMESPACE_DISTRHO
