# Builds src/bindings/facade, a project of its own, with clang++ and libc++ against the package in this tree. The
# run-time library of a sanitizer works only with the compiler that it belongs to, so trees with a sanitizer use their
# own compiler.
include(ExternalProject)
set(compiler clang++)
set(flags "-O2 -g -stdlib=libc++")
if(CMAKE_CXX_FLAGS MATCHES "-fsanitize")
  set(compiler "${CMAKE_CXX_COMPILER}")
  set(flags "${CMAKE_CXX_FLAGS}")
endif()
# The facade's tests use the same compiler and flags.
set(QUILLMARK_FACADE_COMPILER "${compiler}" CACHE INTERNAL "")
set(QUILLMARK_FACADE_FLAGS "${flags}" CACHE INTERNAL "")

export(EXPORT QuillMarkTargets NAMESPACE QuillMark:: FILE "${PROJECT_BINARY_DIR}/QuillMarkTargets.cmake")
set(folder "${PROJECT_BINARY_DIR}/facade")
ExternalProject_Add(facade
  SOURCE_DIR "${PROJECT_SOURCE_DIR}/src/bindings/facade" BINARY_DIR "${folder}" PREFIX "${folder}/steps"
  CMAKE_ARGS "-DCMAKE_CXX_COMPILER=${compiler}" "-DCMAKE_CXX_FLAGS=${flags}"
             "-DCMAKE_CXX_COMPILER_LAUNCHER=${CMAKE_CXX_COMPILER_LAUNCHER}"
             "-DCMAKE_COMPILE_WARNING_AS_ERROR=${CMAKE_COMPILE_WARNING_AS_ERROR}"
             "-DCMAKE_LIBRARY_OUTPUT_DIRECTORY=${PROJECT_BINARY_DIR}/lib" "-DQuillMark_DIR=${PROJECT_BINARY_DIR}"
             "-DCMAKE_INSTALL_LIBDIR=${CMAKE_INSTALL_LIBDIR}" "-DCMAKE_INSTALL_INCLUDEDIR=${CMAKE_INSTALL_INCLUDEDIR}"
  DEPENDS signmodule BUILD_ALWAYS TRUE INSTALL_COMMAND "")
install(CODE "execute_process(COMMAND \"${CMAKE_COMMAND}\" --install \"${folder}\" --strip
                --prefix \"\${CMAKE_INSTALL_PREFIX}\" COMMAND_ERROR_IS_FATAL ANY)
              file(STRINGS \"${folder}/install_manifest.txt\" installed)
              list(APPEND CMAKE_INSTALL_MANIFEST_FILES \${installed})")
