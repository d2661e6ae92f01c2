# What `cmake --install` puts where, and the Debian package that `cpack` makes of it.
#
# The programs and the two run-time libraries share a folder of their own, where the program looks for
# them; only the command stands in bin/. The libraries must stay byte for byte as they are, since their
# digests are checked: they are installed as files, which nothing strips.
set(private_folder lib/lumora-ocr)
install(TARGETS program lumora_commands lumora_editor lumora_pdf_reader RUNTIME DESTINATION ${private_folder})
install(FILES ${LUMORA_RUNTIME}/lib/libonnxruntime.so ${LUMORA_RUNTIME}/lib/libpdfium.so
        DESTINATION ${private_folder})
# Who offers updates: docs/phat-hanh.md. Without this file the program asks nobody.
install(FILES update.json DESTINATION ${private_folder} OPTIONAL)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/command)
file(CREATE_LINK ../${private_folder}/lumora_ocr ${PROJECT_BINARY_DIR}/command/lumora_ocr SYMBOLIC)
install(FILES ${PROJECT_BINARY_DIR}/command/lumora_ocr DESTINATION bin)

# The icon is drawn by the program itself; this writes it down for the desktop.
add_executable(write_icons src/gui/write_icons.cpp)
target_link_libraries(write_icons PRIVATE lumora_gui_look Qt6::Widgets)
foreach(size 32 48 64 128 256)
    set(icon icons/hicolor/${size}x${size}/apps/lumora-ocr-editor.png)
    list(APPEND icons ${PROJECT_BINARY_DIR}/${icon})
endforeach()
add_custom_command(OUTPUT ${icons} COMMAND write_icons ${icons} DEPENDS write_icons VERBATIM)
add_custom_target(icons ALL DEPENDS ${icons})
add_dependencies(program icons)  # so that packing needs no other build than running
install(DIRECTORY ${PROJECT_BINARY_DIR}/icons DESTINATION share)
install(FILES src/gui/assets/lumora-ocr-editor.desktop DESTINATION share/applications)

# Users of the package build nothing, and their command has another name.
file(READ README.md readme)
string(REGEX REPLACE "\nLần chạy đầu [^\n]*\\)\\. " "\n" readme "${readme}")
string(REGEX REPLACE "\n## Dành cho lập trình viên.*" "" readme "${readme}")
string(REPLACE "./lumora " "lumora_ocr " readme "${readme}")
string(REPLACE "examples/" "/usr/share/doc/lumora-ocr/examples/" readme "${readme}")
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/README.md CONTENT "${readme}" @ONLY)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS README.md)
install(FILES NOTICE.md ${PROJECT_BINARY_DIR}/README.md DESTINATION share/doc/lumora-ocr)
install(FILES NOTICE.md DESTINATION share/doc/lumora-ocr RENAME copyright)
install(FILES src/gui/assets/fonts/LICENSE-GoogleSans src/gui/assets/fonts/LICENSE-Phosphor
        DESTINATION share/doc/lumora-ocr/fonts)
install(FILES examples/cong-van.png DESTINATION share/doc/lumora-ocr/examples)

file(STRINGS src/base/version.h version REGEX program_version)
string(REGEX MATCH "[0-9.]+[0-9]" CPACK_PACKAGE_VERSION "${version}")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS src/base/version.h)
set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME lumora-ocr)
set(CPACK_PACKAGE_CONTACT "Lumora OCR Editor" CACHE STRING "Who publishes the package: Name <address>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Reads scans and PDFs in Vietnamese, for Word and Excel")
set(CPACK_PACKAGE_DESCRIPTION
    "Recognises the text and tables of scans and PDFs, lets you correct them page by page, and writes Word,
Excel, text or JSON. Everything happens on this machine.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION graphics)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_DEPENDS fonts-dejavu-core)  # for text that is written into PDFs
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS pkexec)  # to install updates
include(CPack)
