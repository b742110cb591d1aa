import { configure } from '@testing-library/dom'

// What is waited for is there in a moment, unless the machine has other things to do.
configure({ asyncUtilTimeout: 20_000 })
