# Half the time of a build would go into reading the standard headers, so they are compiled once.
# Files still include what they use; the preset "debug" builds without this, and shows it.
set(standard_headers <algorithm> <array> <atomic> <chrono> <cmath> <condition_variable> <functional>
  <future> <map> <memory> <mutex> <numeric> <optional> <span> <string> <thread> <unordered_map>
  <variant> <vector>)

if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  add_compile_options("SHELL:-Xclang -fno-pch-timestamp") # else ccache cannot keep them
else()
  # Out of a precompiled header, g++ 12 sees overruns in every std::string that it inlines.
  add_compile_options(-Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread)
endif()

# A library without code, whose precompiled headers other targets use.
function(korvane_precompiled target)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/empty.cpp CONTENT "")
  add_library(${target} OBJECT ${PROJECT_BINARY_DIR}/empty.cpp)
  target_precompile_headers(${target} PRIVATE ${standard_headers} ${ARGN})
endfunction()

korvane_precompiled(room_headers)
