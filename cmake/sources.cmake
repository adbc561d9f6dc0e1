# The .cpp files of a folder, or those whose names begin with `start`; each build looks for them anew.
# The folder's path may hold characters that mean something in a pattern.
function(korvane_sources result folder)
  set(start ${ARGN})
  string(REGEX REPLACE "([[*?])" "[\\1]" folder ${folder})
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/${start}*.cpp)
  set(${result} ${sources} PARENT_SCOPE)
endfunction()
