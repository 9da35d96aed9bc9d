# quillmark_library(<target> OUTPUT <file name> EXPORT <macro prefix>
#                   SOURCES ... HEADERS ... [LINK ...] [LINK_PRIVATE ...])
#
# A shared library of the project: target QuillMark::<target>, file lib<OUTPUT>.so. Symbols are hidden unless
# marked with <EXPORT>_EXPORT, which comes from the generated header "<folder>/export.h". HEADERS are the
# interfaces for programs outside of the project, and the headers that these interfaces include. Other headers
# aren't installed. All headers are included by their path below src/. Folders below a library add their files
# with quillmark_sources().
function(quillmark_library target)
  cmake_parse_arguments(arg "" "OUTPUT;EXPORT" "SOURCES;HEADERS;LINK;LINK_PRIVATE" ${ARGN})
  file(RELATIVE_PATH folder "${PROJECT_SOURCE_DIR}/src" "${CMAKE_CURRENT_SOURCE_DIR}")
  set(generated "${PROJECT_BINARY_DIR}/generated")

  add_library(${target} SHARED)
  add_library(QuillMark::${target} ALIAS ${target})
  set_target_properties(${target} PROPERTIES LINKER_LANGUAGE CXX OUTPUT_NAME "${arg_OUTPUT}"
                        LIBRARY_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/lib"
                        INSTALL_RPATH "$ORIGIN")

  include(GenerateExportHeader)
  generate_export_header(${target} BASE_NAME ${arg_EXPORT}
                         EXPORT_FILE_NAME "${generated}/${folder}/export.h")

  target_sources(${target} PRIVATE ${arg_SOURCES}
    PUBLIC FILE_SET HEADERS BASE_DIRS "${PROJECT_SOURCE_DIR}/src" "${generated}"
           FILES ${arg_HEADERS} "${generated}/${folder}/export.h")
  target_compile_features(${target} PUBLIC cxx_std_20)
  target_link_libraries(${target} PUBLIC ${arg_LINK} PRIVATE ${arg_LINK_PRIVATE})

  install(TARGETS ${target} EXPORT QuillMarkTargets
          LIBRARY DESTINATION "${CMAKE_INSTALL_LIBDIR}"
          FILE_SET HEADERS DESTINATION "${CMAKE_INSTALL_INCLUDEDIR}/QuillMark")
endfunction()

# quillmark_sources(<target> SOURCES ... [HEADERS ...]): adds the files of a folder that lies below the
# library's own folder.
function(quillmark_sources target)
  cmake_parse_arguments(arg "" "" "SOURCES;HEADERS" ${ARGN})
  list(TRANSFORM arg_SOURCES PREPEND "${CMAKE_CURRENT_SOURCE_DIR}/")
  target_sources(${target} PRIVATE ${arg_SOURCES})
  if(arg_HEADERS)
    list(TRANSFORM arg_HEADERS PREPEND "${CMAKE_CURRENT_SOURCE_DIR}/")
    target_sources(${target} PUBLIC FILE_SET HEADERS FILES ${arg_HEADERS})
  endif()
endfunction()

# The installed package that find_package(QuillMark) finds.
function(quillmark_install_package)
  include(CMakePackageConfigHelpers)
  set(destination "${CMAKE_INSTALL_LIBDIR}/cmake/QuillMark")
  configure_package_config_file("${PROJECT_SOURCE_DIR}/cmake/QuillMarkConfig.cmake.in"
                                "${PROJECT_BINARY_DIR}/QuillMarkConfig.cmake"
                                INSTALL_DESTINATION "${destination}")
  write_basic_package_version_file("${PROJECT_BINARY_DIR}/QuillMarkConfigVersion.cmake"
                                   COMPATIBILITY SameMajorVersion)
  install(FILES "${PROJECT_BINARY_DIR}/QuillMarkConfig.cmake"
                "${PROJECT_BINARY_DIR}/QuillMarkConfigVersion.cmake" DESTINATION "${destination}")
  install(EXPORT QuillMarkTargets NAMESPACE QuillMark:: DESTINATION "${destination}")
endfunction()

# quillmark_program(<name> SOURCES ... [LINK ...]): a program in bin/. When installed, it finds the project's
# libraries by their place relative to the program.
function(quillmark_program name)
  cmake_parse_arguments(arg "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LINK})
  file(RELATIVE_PATH libraries "/${CMAKE_INSTALL_BINDIR}" "/${CMAKE_INSTALL_LIBDIR}")
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/bin"
                        INSTALL_RPATH "$ORIGIN/${libraries}")
  install(TARGETS ${name} RUNTIME DESTINATION "${CMAKE_INSTALL_BINDIR}")
endfunction()
