# quillmark_test(<name> SOURCES ... [LINK ...] [PROPERTIES ...])
#
# A GoogleTest program. Its cases appear in ctest as <tree>.<name>.<Suite>.<Case>, where <tree> is the
# build folder's name, so that one run can hold several trees.
function(quillmark_test name)
  if(NOT QUILLMARK_TESTS)
    return()
  endif()
  cmake_parse_arguments(arg "" "" "SOURCES;LINK;PROPERTIES" ${ARGN})
  string(REPLACE "." "_" target "test_${name}")
  get_filename_component(tree "${PROJECT_BINARY_DIR}" NAME)
  add_executable(${target} ${arg_SOURCES})
  # Debuggers get only line numbers. To describe all types of the test framework, too, would take a quarter of the
  # compiler's time.
  target_compile_options(${target} PRIVATE -g1)
  target_link_libraries(${target} PRIVATE ${arg_LINK} test_support GTest::gtest GTest::gmock GTest::gtest_main)
  gtest_discover_tests(${target} DISCOVERY_MODE PRE_TEST TEST_PREFIX "${tree}.${name}."
                       DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300 ${arg_PROPERTIES})
endfunction()

# quillmark_fuzz(<name> [LINK ...]): tests/fuzz/<name>.cpp with its seeds in tests/fuzz/seeds/<name>/.
# The test fuzz.<name> runs it for five seconds; scripts/fuzz runs it longer.
function(quillmark_fuzz name)
  cmake_parse_arguments(arg "" "" "LINK" ${ARGN})
  add_executable(fuzz_${name} ${name}.cpp)
  target_link_libraries(fuzz_${name} PRIVATE ${arg_LINK})
  target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  set(found "${CMAKE_CURRENT_BINARY_DIR}/found/${name}")
  file(MAKE_DIRECTORY "${found}")
  add_test(NAME fuzz.${name}
           COMMAND fuzz_${name} -max_total_time=5 -timeout=10 -rss_limit_mb=2048
                   -artifact_prefix=${found}/ "${found}" "${CMAKE_CURRENT_SOURCE_DIR}/seeds/${name}")
  set_tests_properties(fuzz.${name} PROPERTIES TIMEOUT 60)
endfunction()

# A folder of real PDF files, with a table of what other programs find in them. Tests over these files are registered
# only when the folder exists.
if(EXISTS "${PROJECT_SOURCE_DIR}/../shared/corpus/expected.tsv")
  get_filename_component(corpus "${PROJECT_SOURCE_DIR}/../shared/corpus" ABSOLUTE)
endif()
set(QUILLMARK_CORPUS "${corpus}" CACHE PATH "Folder of PDF files with an expected.tsv")

# quillmark_corpus_test(<name> <program: target or path> [FOLDER ...] [ARGUMENTS ...] [OPTIONS ...])
#
# Registers <tree>.corpus.<name>: scripts/corpus with these OPTIONS runs the program over that folder, or over
# another FOLDER. Only in the release and sanitize trees.
function(quillmark_corpus_test name program)
  cmake_parse_arguments(arg "" "FOLDER" "ARGUMENTS;OPTIONS" ${ARGN})
  if(NOT arg_FOLDER)
    set(arg_FOLDER "${QUILLMARK_CORPUS}")
  endif()
  get_filename_component(tree "${PROJECT_BINARY_DIR}" NAME)
  if(TARGET ${program})
    set(program $<TARGET_FILE:${program}>)
  endif()
  if(arg_FOLDER AND tree MATCHES "^(release|sanitize)$")
    add_test(NAME ${tree}.corpus.${name}
             COMMAND "${PROJECT_SOURCE_DIR}/scripts/corpus" --jobs 4 ${arg_OPTIONS} "${arg_FOLDER}" --
                     ${program} ${arg_ARGUMENTS})
    set_tests_properties(${tree}.corpus.${name} PROPERTIES TIMEOUT 900 PROCESSORS 4)
  endif()
endfunction()
