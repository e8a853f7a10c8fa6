# Every source file of the calling folder, tests and benchmarks apart.
function(qv_sources result)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# What the calling folder has in tests/ or bench/, with its subfolders that are no targets of their own.
function(qv_mirror top result)
  file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${top}/${folder}/*.cpp)
  file(GLOB nested CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${top}/${folder}/*/*.cpp)
  foreach(source ${nested})
    cmake_path(GET source PARENT_PATH subfolder)
    cmake_path(GET subfolder FILENAME subfolder)
    if(NOT EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${subfolder}/CMakeLists.txt)
      list(APPEND sources ${source})
    endif()
  endforeach()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# qv_tests(NAME libraries...): one test program from tests/<this folder>.
function(qv_tests name)
  qv_mirror(tests sources)
  if(QV_TESTS AND sources)
    find_package(GTest REQUIRED)
    include(GoogleTest)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ARGN} GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  endif()
endfunction()

# qv_bench(NAME libraries...): one benchmark program from bench/<this folder>.
function(qv_bench name)
  qv_mirror(bench sources)
  if(QV_BENCH AND NOT QV_SANITIZE AND sources)
    find_package(benchmark REQUIRED)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ARGN} benchmark::benchmark_main)
  endif()
endfunction()

# A host binds the plug-in at run time and has no type information of its classes.
function(qv_plugin_host name)
  if(QV_SANITIZE)
    target_compile_options(${name} PRIVATE -fno-sanitize=vptr)
  endif()
endfunction()
