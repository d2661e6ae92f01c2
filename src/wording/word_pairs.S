    .section .rodata
    .global lumora_word_pairs
    .global lumora_word_pairs_end
    .hidden lumora_word_pairs
    .hidden lumora_word_pairs_end
lumora_word_pairs:
    .incbin "word_pairs.txt"
lumora_word_pairs_end:

    .section .note.GNU-stack, "", %progbits
